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
}
