/*
 * Draws the block's title as a single list item that opens the block's link in the site when
 * pressed.
 */
import { Component } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import { CoreBlockBaseComponent } from '../../classes/base-block-component';

/** A block that only leads to a page. */
@Component({
    selector: 'core-block-only-title',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        <ion-list class="core-card-list">
            <ion-item button detail class="ion-text-wrap" [core-action]="() => gotoBlock()">
                <ion-label>
                    <h2>{{ title | translate }}</h2>
                </ion-label>
            </ion-item>
        </ion-list>
    `,
})
export class CoreBlockOnlyTitleComponent extends CoreBlockBaseComponent {
    constructor() {
        super('CoreBlockOnlyTitleComponent');
    }

    async gotoBlock(): Promise<void> {
        // Without a link, pressing the item does nothing.
        if (this.link) {
            // linkParams replaces the params of navOptions as a whole, with no merging. When it is
            // unset the key is left out, so params from navOptions survive.
            await CoreNavigator.navigateToSitePath(this.link, {
                ...this.navOptions,
                ...(this.linkParams ? { params: this.linkParams } : undefined),
            });
        }
    }
}
