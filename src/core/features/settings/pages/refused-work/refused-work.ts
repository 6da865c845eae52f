/*
 * Lists the refused work of the current account and keeps the list up to date while the page is
 * open. There are two ways to read it: entering the page or settling a piece takes over the result
 * as it is, while an event about changes takes over only a list that has entries. The listener
 * lives from the start of the page to its end.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreRefusedWorkComponent } from '@core/components/refused-work/refused-work';
import { CoreRefusedWork, type RefusedPiece } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';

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
export class CoreRefusedWorkPage implements OnDestroy, OnInit {
    /**
     * Undefined until the first reading is done, which keeps the loading sign up. An empty array
     * counts as loaded and shows the box that says nothing is left.
     */
    protected works?: RefusedPiece[];
    private changes?: ListenerHandle;
    private readonly siteId = CoreSites.getCurrentSiteId();

    ngOnInit(): void {
        this.changes = CoreEvents.on('refused_work_changed', () => void this.follow(), this.siteId);
    }

    ngOnDestroy(): void {
        this.changes?.off();
    }

    /** Also when the user comes back from a form. */
    async ionViewWillEnter(): Promise<void> {
        await this.load();
    }

    /**
     * Takes over an empty list too, so the page can say at once that the last piece is settled.
     */
    protected async load(): Promise<void> {
        this.works = await CoreRefusedWork.getAll(this.siteId);
    }

    /** What is sent again may be refused again: that nothing is left is said when that is done. */
    private async follow(): Promise<void> {
        const works = await CoreRefusedWork.getAll(this.siteId);

        // With one piece shown and sent again, the list read here is empty and the old piece stays
        // on screen. If it is refused once more, the next event brings the new state. If not, the
        // next load clears it.
        if (works.length) {
            this.works = works;
        }
    }
}
