/*
 * Shows one action or detail of an entry, picked by the name in `action`, and runs what belongs to
 * it. `getChoices` describes the buttons by name; a single button takes one of them at the start,
 * while the menu takes those that `getActions` allows. Opening and editing lead to other pages,
 * and the remaining buttons call the helper service.
 */
import { Component, Input, type OnInit } from '@angular/core';
import { CoreChoiceMenuComponent, type MenuChoice } from '@core/components/choice-menu/choice-menu';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreCommentsCommentsComponent } from '@core/features/comments/components/comments/comments';
import { CoreComments } from '@core/features/comments/services/comments';
import { CoreTagListComponent } from '@core/features/tag/components/tag-list/tag-list';
import { CoreTag } from '@core/features/tag/services/tag';
import { CoreUser } from '@core/features/user/services/user';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreNavigator } from '@core/services/navigator';
import { DATA_COMMENTS } from '@core/site-protocol/data';
import { ignoreErrors } from '@core/utils/promises';
import { getActions } from '../../services/actions';
import { AddonModDataHelper } from '../../services/entries';
import type { DatabaseAccessInfo, DatabaseActivity, DatabaseEntry } from '../../services/types';

/** What an entry shows or offers beside its fields, wherever its teacher has put it. */
@Component({
    selector: 'addon-mod-data-action',
    imports: [
        BASIC_PARTS,
        CoreCommentsCommentsComponent,
        CoreFormatDatePipe,
        CoreTagListComponent,
        CoreUserAvatarComponent,
    ],
    templateUrl: './action.html',
})
export class AddonModDataActionComponent implements OnInit {
    @Input({ required: true }) action!: string;
    @Input({ required: true }) database!: DatabaseActivity;
    @Input({ required: true }) entry!: DatabaseEntry;
    @Input({ required: true }) access!: DatabaseAccessInfo;
    /**
     * In a list the menu also offers to open the entry, and `getActions` takes it into account.
     */
    @Input() isInList = false;

    /** Where it stands in which list, as the pages of entries take it. */
    @Input({ required: true }) place!: Record<string, number | string>;

    protected readonly commentsEnabled = !CoreComments.areCommentsDisabledInSite();
    protected readonly tagsEnabled = CoreTag.areTagsAvailableInSite();
    protected readonly commentArea = DATA_COMMENTS;

    /** What a button does. */
    protected choice?: MenuChoice;

    /** Entries don't bring their author's. */
    protected pictureUrl?: string;

    ngOnInit(): void {
        // Names without a button, such as `userpicture`, leave this undefined. It is set once,
        // when Angular has filled the inputs; the menu builds its choices anew at each opening.
        this.choice = this.getChoices()[this.action];
        if (this.action === 'userpicture') {
            void this.readPicture();
        }
    }

    protected async openMenu(event: Event): Promise<void> {
        // Keeps the click from also reaching handlers on the elements around the button.
        event.stopPropagation();
        await CoreChoiceMenuComponent.open(event, this.getOffered());
    }

    private async readPicture(): Promise<void> {
        // A profile that can't be read leaves the picture's address undefined instead of raising
        // an error, as nobody waits for this promise.
        const profile = await ignoreErrors(CoreUser.getProfile(this.entry.userid, this.database.course));
        this.pictureUrl = profile?.profileimageurl;
    }

    private getOffered(): MenuChoice[] {
        const actions = getActions(this.database, this.access, this.entry, this.isInList);
        const choices = this.getChoices();

        // The order here is the order in the menu. In a list where only editing and approving are
        // allowed, it gives `more`, `edit`, `approve`. Names are filtered before they are looked
        // up, so each one needs an entry in `getChoices`.
        return [
            ...(this.isInList ? [choices['more']] : []),
            ...['edit', 'delete', 'approve', 'disapprove'].filter(name => actions[name]).map(name => choices[name]),
        ];
    }

    /**
     * Builds descriptions only: nothing happens until a `run` is called. The keys are the names
     * that `action` and `getOffered` use, so renaming one means changing those as well.
     */
    private getChoices(): Partial<Record<string, MenuChoice>> & Record<string, MenuChoice> {
        const { database, entry } = this;
        // Returns a function for `run`, so `approve(true)` below doesn't approve anything while
        // the choices are built.
        const approve = (isApproved: boolean) => (): Promise<void> =>
            AddonModDataHelper.approveOrDisapproveEntry(database, entry.id, isApproved, undefined, entry);
        const show = { icon: 'fas-magnifying-glass-plus', label: 'addon.mod_data.showmore', run: () => this.view() };

        return {
            more: show,
            moreurl: show,
            edit: {
                icon: 'fas-pen',
                label: 'core.edit',
                // Hands on the group alone, not the rest of the place in the list.
                run: () => this.open(`edit/${entry.id}`, { group: this.place['group'] }),
            },
            delete: entry.deleted
                ? {
                      icon: 'fas-rotate-left',
                      label: 'core.restore',
                      // An entry already marked as deleted keeps the key `delete` but offers the
                      // way back, so the menu needs no further name for it.
                      run: () => AddonModDataHelper.undoDelete(database.id, entry.id),
                  }
                : {
                      icon: 'fas-trash',
                      label: 'core.delete',
                      run: () => AddonModDataHelper.deleteEntry(database, entry.id, undefined, entry),
                  },
            approve: { icon: 'fas-thumbs-up', label: 'addon.mod_data.approve', run: approve(true) },
            disapprove: { icon: 'far-thumbs-down', label: 'addon.mod_data.disapprove', run: approve(false) },
        };
    }

    private view(): Promise<void> {
        // The whole place goes along, so the entry's page knows which list it was opened from.
        return this.open(String(this.entry.id), this.place);
    }

    private async open(path: string, params: Record<string, number | string> = {}): Promise<void> {
        const { course, coursemodule } = this.database;
        await CoreNavigator.navigateToSitePath(`mod_data/${course}/${coursemodule}/${path}`, { params });
    }
}
