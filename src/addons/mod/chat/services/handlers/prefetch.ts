/*
 * Downloads a chat's past sessions for use without a connection. prefetch() hands the work to the
 * base class, which calls back with the site's id. prefetchChat() then reads the activity and its
 * groups, goes through the sessions of each group and their messages while the intro files are
 * queued, and last fetches the profiles of those who wrote.
 */
import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreFilepool } from '@core/services/filepool';
import { CoreGroups } from '@core/services/groups';
import { makeSingleton } from '@core/singletons/singletons';
import type { ChatMessageRecord } from '@core/site-protocol/chat';
import { ignoreRefusal } from '@core/utils/site-refusals';
import { CHAT_COMPONENT } from '../../component';
import type { AddonModChatProvider } from '../chat';

/** Makes past sessions available without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModChatPrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModChat';
    override modName = 'chat';
    override component = CHAT_COMPONENT;

    override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        return this.prefetchPackage(module, courseId, siteId => this.prefetchChat(module, courseId, siteId));
    }

    /**
     * Imported on demand, with only its type imported above, so that registering this handler
     * doesn't load the chat service.
     */
    protected override async loadService(): Promise<AddonModChatProvider> {
        return (await import('../chat')).AddonModChat;
    }

    private async prefetchChat(module: CourseModuleRecord, courseId: number, siteId: string): Promise<void> {
        const { AddonModChat } = await import('../chat');
        const { CoreUser } = await import('@core/features/user/services/user');
        const options = { cmId: module.id, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const [chat, { groups, defaultGroupId }] = await Promise.all([
            AddonModChat.getActivity(courseId, module.id, options),
            CoreGroups.getActivityGroupInfo(module.id, false, undefined, siteId, true),
        ]);
        // Both lists are requested because showAll is part of their cache key, so each variant
        // needs its own entry. Only the first result, the fuller list, is used to fetch messages;
        // an undefined one counts as empty.
        const readGroup = async (groupId: number): Promise<ChatMessageRecord[][]> => {
            // Not everybody may read past sessions. The chat itself is there for all.
            const [sessions = []] = await Promise.all(
                [true, false].map(showAll =>
                    ignoreRefusal(AddonModChat.getSessions(chat.id, groupId, showAll, options)),
                ),
            );

            return Promise.all(
                sessions.map(({ sessionstart, sessionend }) =>
                    AddonModChat.getSessionMessages(chat.id, sessionstart, sessionend, groupId, options),
                ),
            );
        };
        // Without groups there is still one round, with the default id.
        const groupIds = groups.length ? groups.map(({ id }) => id) : [defaultGroupId];

        const [sessions] = await Promise.all([
            Promise.all(groupIds.map(readGroup)),
            CoreFilepool.addFilesToQueue(
                siteId,
                this.getIntroFilesFromInstance(module, chat),
                this.component,
                module.id,
            ),
        ]);
        // Has to wait for the messages, as they tell whose profiles are needed. They are nested by
        // group and session, hence the two levels of flattening.
        await CoreUser.prefetchProfiles(
            sessions.flat(2).map(({ userid }) => userid),
            courseId,
            siteId,
        );
    }
}

export const AddonModChatPrefetchHandler = makeSingleton(AddonModChatPrefetchHandlerService);
