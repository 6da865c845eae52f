/*
 * Adds a button to the navigation bar that opens CoreBlockSideBlocksComponent in a side modal and
 * passes its own three inputs on to it. The context level also picks the button's label and
 * whether the tour is attached, which happens everywhere but in courses.
 */
import { Component, Input } from '@angular/core';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { BASIC_PARTS } from '@core/components/parts';
import { UserTourAlignment, UserTourSide } from '@core/features/usertours/classes/options';
import { CoreUserTourDirective } from '@core/features/usertours/directives/user-tour';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreBlockSideBlocksTourComponent } from '../side-blocks-tour/side-blocks-tour';

/** Opens the drawer with the blocks at the side of a page. It stands in the page's header, where it covers nothing. */
@Component({
    selector: 'core-block-side-blocks-button',
    imports: [BASIC_PARTS, CoreNavBarButtonsComponent, CoreUserTourDirective],
    template: `
        <core-navbar-buttons slot="end" prepend>
            <ion-button
                fill="clear"
                [userTour]="contextLevel === 'course' ? undefined : userTour"
                [attr.aria-label]="
                    (contextLevel === 'course' ? 'core.block.more' : 'core.block.opendrawerblocks') | translate
                "
                [core-action]="() => openBlocks()"
            >
                <ion-icon slot="icon-only" name="fas-table-columns" class="icon-flip-rtl" aria-hidden="true" />
            </ion-button>
        </core-navbar-buttons>
    `,
})
export class CoreBlockSideBlocksButtonComponent {
    @Input() contextLevel = '';
    @Input() instanceId = 0;
    @Input() myDashboardPage?: string;

    /** Speaks of the dashboard: courses do without. */
    protected readonly userTour = {
        id: 'side-blocks-button',
        component: CoreBlockSideBlocksTourComponent,
        side: UserTourSide.Bottom,
        alignment: UserTourAlignment.End,
        // The ion-button draws its real button inside its shadow root, so the tour points at that
        // one. The host element serves when there is no shadow root or no button in it yet.
        getFocusedElement: (element: HTMLElement) => element.shadowRoot?.querySelector('button') ?? element,
    };

    async openBlocks(): Promise<void> {
        // Imported on demand, so this component doesn't load the drawer's code before the first
        // press.
        const { CoreBlockSideBlocksComponent } = await import('../side-blocks/side-blocks');

        // The inputs are read at the moment of the press. If they change while the drawer is open,
        // these props keep the old values.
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
