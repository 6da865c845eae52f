/*
 * Shows the messages of one past session, whose start, end and group come from the address.
 * fetchContent finds the chat, reads the session's records, adds the authors' data and formats the
 * records one after another. The result reaches the template only through the function it returns.
 */
import { Component, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import {
    CoreCourseModuleMainResourceComponent,
    type ShowContent,
} from '@core/features/course/classes/main-resource-component';
import { CoreSites } from '@core/services/sites';
import { Translate } from '@core/singletons/translate';
import { AddonModChat } from '../../services/chat';
import { type FormattedChatMessage, formatMessage } from '../../services/format-message';
import { AddonModChatMessagesComponent } from '../messages/messages';

/** What was said in one past session of a chat. */
@Component({
    selector: 'addon-mod-chat-session-messages',
    imports: [AddonModChatMessagesComponent, CoreLoadingComponent],
    template: `
        <core-loading [hideUntil]="!showLoading">
            <addon-mod-chat-messages [messages]="messages" [courseId]="courseId" [moduleId]="module.id" />
        </core-loading>
    `,
})
export class AddonModChatSessionMessagesComponent extends CoreCourseModuleMainResourceComponent {
    protected override readonly service = AddonModChat;

    protected override checkCompletionAfterLog = false;
    protected messages: FormattedChatMessage[] = [];
    /**
     * The fields below read from this one, so it has to be set first. It is a snapshot: a later
     * change of the address doesn't reach them.
     */
    private readonly route = inject(ActivatedRoute).snapshot;
    private readonly start = Number(this.route.paramMap.get('start'));
    private readonly end = Number(this.route.paramMap.get('end'));
    /**
     * A missing or unreadable group becomes 0, so the request always gets a number.
     */
    private readonly groupId = Number(this.route.queryParamMap.get('groupId')) || 0;

    protected override async fetchContent(): Promise<ShowContent> {
        const chat = await AddonModChat.getActivity(this.courseId, this.module.id);
        // Sessions are looked up by the chat's own id, while the module's id goes along in the
        // options.
        const records = await AddonModChat.getSessionMessages(chat.id, this.start, this.end, this.groupId, {
            cmId: this.module.id,
        });
        const messages: FormattedChatMessage[] = [];

        for (const record of await AddonModChat.getMessagesUserData(records, this.courseId)) {
            // Each message is formatted with the one before it at hand, and the first gets
            // undefined. The order of the records therefore matters, and the loop can't be turned
            // into independent calls.
            messages.push(formatMessage(CoreSites.getCurrentSiteUserId(), record, messages.at(-1)));
        }

        return () => {
            this.messages = messages;
            this.dataRetrieved.emit({ name: Translate.instant('addon.mod_chat.messages') });
        };
    }

    protected override async logActivity(): Promise<void> {
        // The start and end go into the log as well, which tells this view apart from that of the
        // session list.
        await AddonModChat.logViewSessions(this.module.id, { start: this.start, end: this.end });
        this.analyticsLogEvent('mod_chat_view_sessions', {
            url: `/mod/chat/report.php?id=${this.module.id}&start=${this.start}&end=${this.end}`,
        });
    }
}
