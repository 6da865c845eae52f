/*
 * Draws people as rows with avatar and name, and below them a shared note and a hint for those who
 * are blocked. It is used wherever somebody is picked to write to, as on both pages of contacts.
 * The parent owns the people and the id of the open one; a tap only reports the person through
 * `choose`, and the parent decides what opens.
 */
import { Component, EventEmitter, Input, Output } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreTextUtils } from '@core/services/utils/text';
import { markOpenRow } from '../../classes/open-discussion';
import type { UserInList } from '../../services/types';

/** People to write to. */
@Component({
    selector: 'addon-messages-user-list',
    imports: [BASIC_PARTS, CoreFormatTextDirective, CoreUserAvatarComponent, LIST_PARTS],
    template: `
        <ion-list class="core-card-list">
            @for (user of users; track user.id) {
                <ion-item
                    button
                    detail
                    class="ion-text-wrap"
                    [attr.aria-current]="markOpenRow(user.id === selectedId)"
                    [core-action]="() => choose.emit(user)"
                >
                    <core-user-avatar
                        slot="start"
                        aria-hidden="true"
                        [user]="user"
                        [linkProfile]="false"
                        [checkOnline]="!!user.showonlinestatus"
                    />
                    <ion-label>
                        <core-format-text
                            [text]="escape(user.fullname)"
                            contextLevel="system"
                            [contextInstanceId]="0"
                            [highlight]="highlight"
                            [clean]="true"
                        />
                        @if (note) {
                            <p>{{ note }}</p>
                        }
                        @if (user.isblocked) {
                            <p>{{ 'addon.messages.contactblocked' | translate }}</p>
                        }
                    </ion-label>
                </ion-item>
            }
        </ion-list>
    `,
})
export class AddonMessagesUserListComponent {
    /**
     * Rows are tracked by id, so an id may stand here only once. A person who comes back as a new
     * object after a reload keeps the same row.
     */
    @Input({ required: true }) users!: UserInList[];

    /** Whose conversation is open beside the list. */
    @Input() selectedId?: number;

    /** Stands below every name. */
    @Input() note = '';

    /** Words to mark in the names. */
    @Input() highlight = '';

    /**
     * Emits the whole person, though the open row is recognised by `selectedId` alone.
     */
    @Output() readonly choose = new EventEmitter<UserInList>();

    /**
     * Made a field because the template cannot reach imports.
     */
    protected readonly markOpenRow = markOpenRow;
    /**
     * A name is plain text, but `core-format-text` takes markup. Escaped first, a name with an
     * angle bracket in it is shown as written and not read as a tag.
     */
    protected readonly escape = (name: string): string => CoreTextUtils.escapeHTML(name);
}
