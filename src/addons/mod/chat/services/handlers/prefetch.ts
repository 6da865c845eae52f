import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreFilepool } from '@core/services/filepool';
import { CoreGroups } from '@core/services/groups';
import { makeSingleton } from '@core/singletons/singletons';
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

    protected override async loadService(): Promise<AddonModChatProvider> {
        return (await import('../chat')).AddonModChat;
    }

    private async prefetchChat(module: CourseModuleRecord, courseId: number, siteId: string): Promise<void> {
        const { AddonModChat } = await import('../chat');
        const options = { cmId: module.id, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const [chat, { groups, defaultGroupId }] = await Promise.all([
            AddonModChat.getActivity(courseId, module.id, options),
            CoreGroups.getActivityGroupInfo(module.id, false, undefined, siteId, true),
        ]);
        const prefetchGroup = async (groupId: number): Promise<void> => {
            const [sessions] = await Promise.all([
                AddonModChat.getSessions(chat.id, groupId, true, options),
                AddonModChat.getSessions(chat.id, groupId, false, options),
            ]);

            await Promise.all(
                sessions.map(async ({ sessionstart, sessionend }) => {
                    const period = [sessionstart, sessionend] as const;
                    const messages = await AddonModChat.getSessionMessages(chat.id, ...period, groupId, options);

                    await AddonModChat.getMessagesUserData(messages, courseId, siteId);
                }),
            );
        };

        await Promise.all([
            CoreFilepool.addFilesToQueue(
                siteId,
                this.getIntroFilesFromInstance(module, chat),
                this.component,
                module.id,
            ),
            ...(groups.length ? groups.map(({ id }) => id) : [defaultGroupId]).map(prefetchGroup),
        ]);
    }
}

export const AddonModChatPrefetchHandler = makeSingleton(AddonModChatPrefetchHandlerService);
