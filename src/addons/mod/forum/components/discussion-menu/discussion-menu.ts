/*
 * Offers starring, pinning and locking for one discussion, as far as each is allowed. The choices
 * are derived from the discussion's present state. A tap closes the popover with the action and
 * the value to set, and nothing is changed here.
 */
import { Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { PopoverController } from '@core/singletons/ionic';
import type { DiscussionMenuResult } from '../../classes/discussion-actions';
import type { ForumDiscussionRecord } from '../../services/types';

/** What can be done with a discussion as a whole. Whoever opens the menu does it. */
@Component({
    selector: 'addon-forum-discussion-options-menu',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        <ion-list>
            @for (choice of choices; track choice.action) {
                <ion-item button lines="none" [detail]="false" [core-action]="() => choose(choice)">
                    <ion-icon slot="start" [name]="choice.icon" aria-hidden="true" />
                    <ion-label>{{ choice.label | translate }}</ion-label>
                </ion-item>
            }
        </ion-list>
    `,
})
export class AddonModForumDiscussionMenuComponent {
    @Input({ required: true }) discussion!: ForumDiscussionRecord;
    @Input() canPin = false;

    /**
     * Each read builds new objects, so the template tracks them by action to keep its rows.
     */
    protected get choices(): (DiscussionMenuResult & { icon: string; label: string })[] {
        const { locked, pinned, starred, canlock, canfavourite } = this.discussion;
        // The value is the state to change to: a starred discussion gives false, with the label
        // for removing the star. Starring is offered unless canfavourite is exactly false, so also
        // when it is missing, while locking needs canlock to be set.
        const choices = [
            {
                action: 'star' as const,
                value: !starred,
                icon: starred ? 'far-star' : 'fas-star',
                label: starred ? 'addon.mod_forum.removefromfavourites' : 'addon.mod_forum.addtofavourites',
                isOffered: canfavourite !== false,
            },
            {
                action: 'pin' as const,
                value: !pinned,
                icon: 'fas-thumbtack',
                label: pinned ? 'addon.mod_forum.unpindiscussion' : 'addon.mod_forum.pindiscussion',
                isOffered: this.canPin,
            },
            {
                action: 'lock' as const,
                value: !locked,
                icon: locked ? 'fas-lock-open' : 'fas-lock',
                label: locked ? 'addon.mod_forum.unlockdiscussion' : 'addon.mod_forum.lockdiscussion',
                isOffered: !!canlock,
            },
        ];

        return choices.filter(({ isOffered }) => isOffered);
    }

    /**
     * The template passes the whole choice; its icon and label are left out of what the opener
     * receives.
     */
    protected async choose({ action, value }: DiscussionMenuResult): Promise<void> {
        await PopoverController.dismiss({ action, value });
    }
}
