import { Injectable } from '@angular/core';
import { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { type ActivityInstance, CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import type { ChatMessageRecord } from '@core/site-protocol/chat';
import { readId } from '@core/utils/read-id';
import { isPassingTrouble } from '@core/utils/site-refusals';
import { CHAT_COMPONENT } from '../component';

export interface ChatRecord extends ActivityInstance {
    /** When the next session begins, in seconds. */
    chattime?: number;

    /** Without one there is no next session. */
    schedule?: number;
}

export interface ChatUserRecord {
    id: number;
    fullname: string;
    profileimageurl?: string;
}

export interface ChatSessionRecord {
    /** Seconds. */
    sessionstart: number;
    sessionend: number;
    sessionusers: { userid: number; messagecount: number }[];

    /** Whether people have talked with each other. */
    iscomplete: boolean;
}

export interface ChatLatestMessages {
    messages: ChatMessageRecord[];

    /** From where on to ask the next time. */
    chatnewlasttime?: number;
}

/** Who has written a message. */
export interface ChatAuthor {
    userfullname?: string;
    userprofileimageurl?: string;

    /** The name of whom it calls. */
    beepWho?: string;
}

/** Talks to the site's chat rooms, and reads what was said in them. */
@Injectable({ providedIn: 'root' })
export class AddonModChatProvider extends CoreCourseActivityServiceBase<ChatRecord> {
    /** Milliseconds between two looks for new messages. */
    static readonly POLL_INTERVAL = 4000;

    constructor() {
        super({ modName: 'chat', component: CHAT_COMPONENT });
    }

    // The room. What is said there is never stored: without the site there is nobody to talk to.

    /** Enters a room. Resolves with the id of the visit, by which the site knows the user in what follows. */
    async loginUser(chatId: number, siteId?: string): Promise<string> {
        const site = await CoreSites.getSite(siteId);
        const { chatsid } = await site.write<{ chatsid: string }>('mod_chat_login_user', { chatid: chatId });

        return chatsid;
    }

    /** @param lastTime What the last answer gave as `chatnewlasttime`, or 0. */
    async getLatestMessages(sessionId: string, lastTime: number, siteId?: string): Promise<ChatLatestMessages> {
        const site = await CoreSites.getSite(siteId);

        return site.write<ChatLatestMessages>('mod_chat_get_chat_latest_messages', {
            chatsid: sessionId,
            chatlasttime: lastTime,
        });
    }

    /** @param beepUserId Whom to call, or 0. */
    async sendMessage(sessionId: string, message: string, beepUserId: number, siteId?: string): Promise<number> {
        const site = await CoreSites.getSite(siteId);
        const { messageid } = await site.write<{ messageid: number }>('mod_chat_send_chat_message', {
            chatsid: sessionId,
            messagetext: message,
            beepid: String(beepUserId),
        });

        return readId(messageid);
    }

    getChatUsers(sessionId: string, options: ActivityWsOptions = {}): Promise<{ users: ChatUserRecord[] }> {
        return this.read(
            'mod_chat_get_chat_users',
            { chatsid: sessionId },
            {},
            { readingStrategy: ReadingStrategy.PREFER_NETWORK, ...options },
        );
    }

    // What was said earlier.

    /**
     * @param groupId 0 leaves the choice to the site.
     * @param showAll Also sessions in which nobody has answered.
     */
    async getSessions(
        chatId: number,
        groupId = 0,
        showAll = false,
        options?: ActivityWsOptions,
    ): Promise<ChatSessionRecord[]> {
        const { sessions } = await this.read<{ sessions: ChatSessionRecord[] }>(
            'mod_chat_get_sessions',
            { chatid: chatId, groupid: groupId, showall: showAll },
            {
                cacheKey: this.getCacheKey('sessions', chatId, groupId, Number(showAll)),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
            },
            options,
        );

        return sessions;
    }

    async getSessionMessages(
        chatId: number,
        sessionStart: number,
        sessionEnd: number,
        groupId = 0,
        options?: ActivityWsOptions,
    ): Promise<ChatMessageRecord[]> {
        const { messages } = await this.read<{ messages: ChatMessageRecord[] }>(
            'mod_chat_get_session_messages',
            { chatid: chatId, sessionstart: sessionStart, sessionend: sessionEnd, groupid: groupId },
            {
                cacheKey: this.getCacheKey('messages', chatId, sessionStart, groupId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
            },
            options,
        );

        return messages;
    }

    /** @param period The session that was read. Without one, it was the list of all. */
    async logViewSessions(moduleId: number, period?: { start: number; end: number }): Promise<void> {
        await CoreCourseLogHelper.log(
            'mod_chat_view_sessions',
            { cmid: moduleId, ...period },
            this.component,
            moduleId,
        );
    }

    /** Adds names and pictures to what people have written, in place. */
    async getMessagesUserData<Message extends { userid: number; beep?: string } & ChatAuthor>(
        messages: Message[],
        courseId: number,
        siteId?: string,
    ): Promise<Message[]> {
        const people = new Map<number, Promise<ChatAuthor>>();
        const getPerson = (userId: number): Promise<ChatAuthor> => {
            const person = people.get(userId) ?? this.getAuthor(userId, courseId, siteId);
            people.set(userId, person);

            return person;
        };

        await Promise.all(
            messages.map(async message => {
                const beepedId = parseInt(message.beep ?? '', 10);

                Object.assign(message, await getPerson(message.userid));
                if (beepedId) {
                    message.beepWho = (await getPerson(beepedId)).userfullname;
                }
            }),
        );

        return messages;
    }

    protected override async invalidateDetails({ id }: ChatRecord, siteId: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await Promise.all(
            ['sessions', 'messages'].map(kind =>
                site.invalidateWsCacheForKeyStartingWith(`${this.getCacheKey(kind, id)}:`),
            ),
        );
    }

    private async getAuthor(userId: number, courseId: number, siteId?: string): Promise<ChatAuthor> {
        try {
            const { fullname, profileimageurl } = await CoreUser.getProfile(userId, courseId, true, siteId);

            return { userfullname: fullname, userprofileimageurl: profileimageurl };
        } catch (error) {
            const isUnknown = isPassingTrouble(error);

            return {
                userfullname: isUnknown
                    ? Translate.instant('core.user.userwithid', { id: userId })
                    : `${Translate.instant('core.deleteduser')} ${userId}`,
            };
        }
    }
}

export const AddonModChat = makeSingleton(AddonModChatProvider);
