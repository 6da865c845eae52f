/*
 * Takes the conversations and the open place from its parent and reports a choice through
 * `choose`, without navigating or changing the selection itself. The parent therefore has to pass
 * a new `selected` once another conversation is open. By default that is an empty place, which
 * `isSamePlace` matches with no row.
 */
import { Component, EventEmitter, Input, Output } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { type DiscussionPlace, isSamePlace, markOpenRow } from '../../classes/open-discussion';
import type { ConversationSummary } from '../../services/types';
import { AddonMessagesGroupPictureComponent } from '../group-picture';

/** Conversations in a list, each with its last message. */
@Component({
    selector: 'addon-messages-conversation-rows',
    imports: [
        AddonMessagesGroupPictureComponent,
        BASIC_PARTS,
        CoreFormatTextDirective,
        CoreTimeAgoPipe,
        CoreUserAvatarComponent,
        LIST_PARTS,
    ],
    templateUrl: './conversation-rows.html',
    styleUrl: './conversation-rows.scss',
})
export class AddonMessagesConversationRowsComponent {
    @Input({ required: true }) conversations!: ConversationSummary[];

    /** What is open beside the list. */
    @Input() selected: DiscussionPlace = {};

    @Output() readonly choose = new EventEmitter<ConversationSummary>();

    /**
     * An Angular template reaches only members of its class, so the imported functions have to be
     * exposed as fields.
     */
    protected readonly isSamePlace = isSamePlace;
    protected readonly markOpenRow = markOpenRow;
}
