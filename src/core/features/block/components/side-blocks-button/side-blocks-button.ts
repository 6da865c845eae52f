import { Component, Input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { UserTourAlignment, UserTourSide } from '@core/features/usertours/classes/options';
import { CoreUserTourDirective } from '@core/features/usertours/directives/user-tour';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreBlockSideBlocksTourComponent } from '../side-blocks-tour/side-blocks-tour';

/** Opens the drawer with the blocks at the side of a page. */
@Component({
    selector: 'core-block-side-blocks-button',
    imports: [CoreFaIconDirective, CoreUserTourDirective, IonButton, IonIcon, TranslatePipe],
    template: `
        <ion-button
            color="secondary"
            [userTour]="myDashboardPage ? userTour : undefined"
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

    /** Speaks of the dashboard: other pages do without. */
    protected readonly userTour = {
        id: 'side-blocks-button',
        component: CoreBlockSideBlocksTourComponent,
        side: UserTourSide.Start,
        alignment: UserTourAlignment.Center,
    };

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
