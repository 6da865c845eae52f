/*
 * Draws the messages a search has found as rows, with a person's avatar and name, the message text
 * on a single line with the search words marked, and its time if it has one. Nothing is loaded or
 * opened here. The parent hands in the messages and the open one; a tap goes back to it through
 * `choose`, and the mark on the row follows once the parent passes in a new `selected`.
 */
import { Component, EventEmitter, Input, Output } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { markOpenRow } from '../../classes/open-discussion';
import type { FoundMessage } from '../../services/types';

/** Messages that hold the words of a search. */
@Component({
    selector: 'addon-messages-found-messages',
    imports: [BASIC_PARTS, CoreFormatTextDirective, CoreTimeAgoPipe, CoreUserAvatarComponent, LIST_PARTS],
    template: `
        <ion-list class="core-card-list">
            @for (message of messages; track message) {
                <ion-item
                    button
                    detail
                    class="ion-text-wrap"
                    [attr.aria-current]="markOpenRow(message === selected)"
                    [core-action]="() => choose.emit(message)"
                >
                    <core-user-avatar
                        slot="start"
                        aria-hidden="true"
                        [user]="message"
                        [userId]="message.userid"
                        [linkProfile]="false"
                    />
                    <ion-label>
                        {{ message.fullname }}
                        @if (message.isblocked) {
                            <p>{{ 'addon.messages.contactblocked' | translate }}</p>
                        }
                        <p>
                            <core-format-text
                                [text]="message.lastmessage"
                                contextLevel="system"
                                [contextInstanceId]="0"
                                [highlight]="highlight"
                                [clean]="true"
                                [singleLine]="true"
                            />
                        </p>
                        @if (message.lastmessagedate) {
                            <p>{{ message.lastmessagedate | coreTimeAgo }}</p>
                        }
                    </ion-label>
                </ion-item>
            }
        </ion-list>
    `,
})
export class AddonMessagesFoundMessagesComponent {
    @Input({ required: true }) messages!: FoundMessage[];
    /**
     * Compared by identity, so it has to be the very object that stands in `messages`. An equal
     * copy, as a repeated search may bring, marks no row.
     */
    @Input() selected?: unknown;
    @Input() highlight = '';

    /**
     * Hands over the object from `messages` itself, which can go straight back in as `selected`.
     */
    @Output() readonly choose = new EventEmitter<FoundMessage>();

    /**
     * The template sees only members of the class, so the imported function needs a field here.
     */
    protected readonly markOpenRow = markOpenRow;
}
