import { Component, Input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreDomUtils } from '@core/services/utils/dom';

/** Opens the drawer with the blocks at the side of a page. */
@Component({
    selector: 'core-block-side-blocks-button',
    imports: [CoreFaIconDirective, IonButton, IonIcon, TranslatePipe],
    template: `
        <ion-button
            color="secondary"
            [attr.aria-label]="'core.block.opendrawerblocks' | translate"
            (click)="openBlocks()"
        >
            <ion-icon slot="icon-only" name="fas-chevron-left" class="icon-flip-rtl" aria-hidden="true" />
        </ion-button>
    `,
    styleUrl: './side-blocks-button.scss',
})
export class CoreBlockSideBlocksButtonComponent {
    @Input() contextLevel = '';
    @Input() instanceId = 0;
    @Input() myDashboardPage?: string;

    async openBlocks(): Promise<void> {
        const { CoreBlockSideBlocksComponent } = await import('../side-blocks/side-blocks');

        await CoreDomUtils.openSideModal({
            component: CoreBlockSideBlocksComponent,
            componentProps: {
                contextLevel: this.contextLevel,
                instanceId: this.instanceId,
                myDashboardPage: this.myDashboardPage,
            },
        });
    }
}
