/*
 * Lists a chat's past sessions for one group and opens the one that is picked. The user's choices,
 * the group and whether to show all, live in the loader's choice object. fetchContent checks the
 * group against those the activity has, writes the checked one back, and openSession passes it on.
 * So the list and an opened session refer to the same group.
 */
import { Component } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import {
    CoreCourseModuleMainResourceComponent,
    type ShowContent,
} from '@core/features/course/classes/main-resource-component';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { Translate } from '@core/singletons/translate';
import { AddonModChat, type ChatAuthor, type ChatSessionRecord } from '../../services/chat';

interface Session extends ChatSessionRecord {
    /** Names and how much each has written. */
    people: string;
}

/** The past sessions of a chat. */
@Component({
    selector: 'addon-mod-chat-sessions',
    imports: [
        BASIC_PARTS,
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreGroupSelectorComponent,
        CoreLoadingComponent,
        FORM_PARTS,
        LIST_PARTS,
    ],
    templateUrl: './sessions.html',
})
export class AddonModChatSessionsComponent extends CoreCourseModuleMainResourceComponent {
    protected override readonly service = AddonModChat;

    protected override checkCompletionAfterLog = false;
    protected sessions: Session[] = [];
    protected groupInfo?: ActivityGroupInfo;

    protected async openSession({ sessionstart, sessionend }: Session): Promise<void> {
        const { groupId } = this.loader.choice;

        // The start and end become parts of the path, where the page for a session's messages
        // reads them. The group goes along as a parameter.
        await this.openPage(`sessions/${sessionstart}/${sessionend}`, { module: this.module, groupId });
    }

    protected override async invalidateContent(): Promise<void> {
        // fetchContent reads the groups as well as the chat, so both have to be dropped for a
        // refresh to bring fresh data.
        await Promise.all([
            AddonModChat.invalidateContent(this.module.id, this.courseId),
            CoreGroups.invalidateActivityGroupInfo(this.module.id),
        ]);
    }

    protected override async fetchContent(): Promise<ShowContent> {
        const [chat, groupInfo] = await Promise.all([
            AddonModChat.getActivity(this.courseId, this.module.id),
            CoreGroups.getActivityGroupInfo(this.module.id, false),
        ]);
        const { showAll } = this.loader.choice;
        // The chosen group may be missing or not fit this activity, so the sessions are asked for
        // with the checked id.
        const groupId = CoreGroups.validateGroupId(this.loader.choice.groupId, groupInfo);
        const found = await AddonModChat.getSessions(chat.id, groupId, showAll, { cmId: this.module.id });
        // The names for the sessions are looked up side by side, and the order stays that of the
        // answer. One failed lookup fails the whole fetch.
        const sessions = await Promise.all(found.map(session => this.withPeople(session)));

        return () => {
            this.groupInfo = groupInfo;
            // Written back only when the content is shown, so a failed fetch doesn't change the
            // user's choice.
            this.loader.choice.groupId = groupId;
            this.sessions = sessions;
            this.dataRetrieved.emit({ name: Translate.instant('addon.mod_chat.chatreport') });
        };
    }

    protected override async logActivity(): Promise<void> {
        await AddonModChat.logViewSessions(this.module.id);
        this.analyticsLogEvent('mod_chat_view_sessions', { url: `/mod/chat/report.php?id=${this.module.id}` });
    }

    /**
     * Puts the people of a session into one line. With counts of 3, 0 and 1 it names the first and
     * the last, as in "Ann (3), Ben (1)".
     */
    private async withPeople(session: ChatSessionRecord): Promise<Session> {
        const authors: (ChatSessionRecord['sessionusers'][number] & ChatAuthor)[] = session.sessionusers.filter(
            ({ messagecount }) => messagecount,
        );
        // The return value isn't used. The names are read from these same objects below, so this
        // relies on the call filling them in, and it has to be finished first.
        await AddonModChat.getMessagesUserData(authors, this.courseId);

        return {
            ...session,
            people: authors.map(({ userfullname, messagecount }) => `${userfullname} (${messagecount})`).join(', '),
        };
    }
}
