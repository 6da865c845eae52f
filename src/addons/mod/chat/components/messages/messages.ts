import { Component, Input } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreSites } from '@core/services/sites';
import { type FormattedChatMessage, getSpecialTextKey } from '../../services/format-message';

/** What people say in a chat, now or in a past session. */
@Component({
    selector: 'addon-mod-chat-messages',
    imports: [BASIC_PARTS, CoreFormatDatePipe, CoreFormatTextDirective, CoreUserAvatarComponent],
    templateUrl: './messages.html',
    styleUrl: './messages.scss',
})
export class AddonModChatMessagesComponent {
    @Input() messages: FormattedChatMessage[] = [];
    @Input() courseId?: number;
    @Input() moduleId?: number;

    private readonly currentUserId = CoreSites.getCurrentSiteUserId();

    protected getSpecialTextKey(message: FormattedChatMessage): string {
        return getSpecialTextKey(this.currentUserId, message);
    }

    /** The texts of sites have one name, "$a": that of the author, or of the person whom the user has beeped. */
    protected getNames(message: FormattedChatMessage): { $a?: string; who?: string } {
        const who = message.beepWho ?? message.beep;
        const isForOther = this.getSpecialTextKey(message) === 'addon.mod_chat.messageyoubeep';

        return { $a: isForOther ? who : message.userfullname, who };
    }
}
