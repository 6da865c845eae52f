import { Component, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreRefusedWorkComponent } from '@core/components/refused-work/refused-work';
import { CoreRefusedWork, type RefusedPiece } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';

/** All that the site has refused of the user's work, also where no form can open any more. */
@Component({
    selector: 'page-core-refused-work',
    imports: [CoreEmptyBoxComponent, CoreLoadingComponent, CoreRefusedWorkComponent, PAGE_PARTS],
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start">
                    <ion-back-button [text]="'core.back' | translate" />
                </ion-buttons>
                <ion-title>
                    <h1>{{ 'core.workrefused' | translate }}</h1>
                </ion-title>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <core-loading class="core-narrow" [hideUntil]="!!works">
                @for (work of works; track work.source + work.row) {
                    <core-refused-work [work]="work" show="all" (settled)="load()" />
                } @empty {
                    <core-empty-box icon="fas-check" [message]="'core.workrefusednone' | translate" />
                }
            </core-loading>
        </ion-content>
    `,
})
export class CoreRefusedWorkPage implements OnInit {
    protected works?: RefusedPiece[];

    ngOnInit(): Promise<void> {
        return this.load();
    }

    protected async load(): Promise<void> {
        this.works = await CoreRefusedWork.getAll(CoreSites.getCurrentSiteId());
    }
}
