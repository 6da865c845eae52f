/*
 * Shows a chat's introduction and its next session, and opens the room or the past sessions.
 * fetchContent reads the chat, reads it once more if its date has passed, and returns a function
 * that sets the fields. Dates from the site are in seconds, and the time left is counted against
 * the app's clock at the moment of fetching.
 */
import { Component } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreCourseModuleMainActivityComponent } from '@core/features/course/classes/main-activity-component';
import type { ShowContent } from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreTime } from '@core/singletons/time';
import { AddonModChat, type ChatRecord } from '../../services/chat';

/** The door of a chat: what it is about, when people meet there next, and what they said before. */
@Component({
    selector: 'addon-mod-chat-index',
    imports: [BASIC_PARTS, CoreCourseModuleInfoComponent, CoreLoadingComponent],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModChatIndexComponent extends CoreCourseModuleMainActivityComponent {
    protected override readonly service = AddonModChat;

    protected chat?: ChatRecord;

    /** When the next session begins, and how long that is. Missing when there is none. */
    protected nextSession?: { date: string; fromnow: string };

    protected override prepare(): void {
        super.prepare();
        this.loader.followTime();
    }

    protected async open(page: 'chat' | 'sessions'): Promise<void> {
        // The room's tests expect an object as choice to lead straight in, and a string, as a link
        // would carry, to bring up a question first. So the empty object matters.
        await this.openPage(page, { module: this.module, choice: {} });
    }

    protected override invalidateContent(): Promise<void> {
        return AddonModChat.invalidateActivities(this.courseId);
    }

    protected override async fetchContent(): Promise<ShowContent> {
        let chat = await AddonModChat.getActivity(this.courseId, this.module.id);
        // A session that began a minute ago gives -60 and leads to a second read, which prefers
        // the network over the kept answer. A chat without a schedule is read just once, whatever
        // its date.
        if (chat.schedule && getSecondsLeft(chat) <= 0) {
            // The site names the next session some minutes after one has begun.
            const readingStrategy = ReadingStrategy.PREFER_NETWORK;
            chat = await AddonModChat.getActivity(this.courseId, this.module.id, { readingStrategy });
        }
        const { chattime = 0, schedule } = chat;
        // Counted anew, because the chat may have been replaced above. If the site still names the
        // old date, this stays at or below zero and no next session is shown.
        const seconds = getSecondsLeft(chat);

        return () => {
            this.chat = chat;
            this.description = chat.intro;
            this.nextSession =
                schedule && seconds > 0
                    ? { date: CoreTimeUtils.userDate(chattime * 1000), fromnow: CoreTime.formatTime(seconds) }
                    : undefined;
            this.dataRetrieved.emit(chat);
        };
    }
}

/**
 * A chat without a date counts as 0, which is long past, so the result is negative.
 */
const getSecondsLeft = ({ chattime = 0 }: ChatRecord): number => chattime - CoreTimeUtils.timestamp();
