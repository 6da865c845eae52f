/*
 * Shows one video meeting and lets the user join it, end it or play its recordings. `fetchContent`
 * reads the activity, the groups and the meeting's state, and returns a function that puts them
 * into the fields; the recordings are a separate part of the loader. After joining or ending,
 * `updateMeetingInfo` refreshes the state alone. The group in `loader.choice` is shared by all of
 * this and decides which meeting is asked about, joined or ended.
 */
import { Component } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCourseModuleMainActivityComponent } from '@core/features/course/classes/main-activity-component';
import type { ShowContent } from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreApp } from '@core/services/app';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { Translate } from '@core/singletons/translate';
import { MEETING_FEATURES } from '@core/site-protocol/meeting';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModBBB, type MeetingActivityRecord, type MeetingInfoRecord } from '../../services/bigbluebuttonbn';
import { parseRecordings, type PlaybackLink, type RecordingEntry } from '../../services/recordings';

/** Milliseconds that a browser may take to open the meeting. */
const OPENING_TIME = 10_000;

/** How a video meeting is going, the way in, and what was recorded earlier. */
@Component({
    selector: 'addon-mod-bbb-index',
    imports: [
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreGroupSelectorComponent,
        CoreLoadedComponent,
        CoreLoadingComponent,
        LIST_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModBBBIndexComponent extends CoreCourseModuleMainActivityComponent {
    protected override readonly service = AddonModBBB;

    protected bbb?: MeetingActivityRecord;
    protected groupInfo?: ActivityGroupInfo;
    protected meetingInfo?: MeetingInfoRecord;
    protected recordings: RecordingEntry[] = [];

    /** The server of the recordings is slow at times, and people want to join. */
    protected readonly recordingsLoader = this.loader.addPart({
        read: async ({ groupId }) => {
            // Depends on `bbb` and `meetingInfo`, so the content has to be in place first. Without
            // it, or when the meeting has its recordings switched off, nothing is requested and
            // the list becomes empty.
            const table =
                this.bbb && this.showRecordings
                    ? await AddonModBBB.getRecordings(this.bbb.id, groupId, { cmId: this.module.id })
                    : undefined;

            return () => (this.recordings = table ? parseRecordings(table) : []);
        },
    });

    protected get showRoom(): boolean {
        return isShown(this.meetingInfo, MEETING_FEATURES.ROOM);
    }

    protected get showRecordings(): boolean {
        return isShown(this.meetingInfo, MEETING_FEATURES.RECORDINGS);
    }

    protected async joinRoom(): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading();

        try {
            const url = await AddonModBBB.getJoinUrl(this.module.id, this.loader.choice.groupId);

            // The address is the user's own: whoever has it comes in under their name.
            await CoreUtils.openInBrowser(url, { showBrowserWarning: false, originalUrl: this.module.url });
            // The state is read after this wait. Read right after the opening, it could still be
            // the one from before the user went in.
            await CoreApp.waitForResume(OPENING_TIME);
            // Not awaited, so the modal doesn't stay open for it. Failed requests are ignored
            // inside, and the page keeps the state it had.
            void this.updateMeetingInfo(true);
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        } finally {
            await modal.dismiss();
        }
    }

    protected async endMeeting(): Promise<void> {
        // Kept in a constant, so the meeting that is ended is the one that was confirmed, even if
        // a reload replaces the field while the question is open.
        const { bbb } = this;
        if (!bbb) {
            return;
        }

        // The answer isn't looked at: only a rejected promise keeps the meeting from being ended.
        await CoreDomUtils.showConfirm(
            Translate.instant('addon.mod_bigbluebuttonbn.end_session_confirm'),
            Translate.instant('addon.mod_bigbluebuttonbn.end_session_confirm_title'),
            Translate.instant('core.yes'),
        );

        await CoreDomUtils.whileLoading(async () => {
            await AddonModBBB.endMeeting(bbb.id, this.loader.choice.groupId);
            void this.updateMeetingInfo();
        });
    }

    protected async openPlayback({ url }: PlaybackLink): Promise<void> {
        await CoreSites.getCurrentSite()?.openInBrowserWithAutoLogin(url);
    }

    protected override async invalidateContent(): Promise<void> {
        // `fetchContent` reads both, so both have to go, or a refresh would mix new data with old.
        await Promise.all([
            AddonModBBB.invalidateContent(this.module.id, this.courseId),
            CoreGroups.invalidateActivityGroupInfo(this.module.id),
        ]);
    }

    protected override async fetchContent(): Promise<ShowContent> {
        const [bbb, groupInfo] = await Promise.all([
            AddonModBBB.getActivity(this.courseId, this.module.id),
            CoreGroups.getActivityGroupInfo(this.module.id, false),
        ]);
        // With separate groups, none to pick and no right to see them all, there is no meeting for
        // this user. It ends here, before the meeting's state is requested.
        if (groupInfo.separateGroups && !groupInfo.groups.length && !groupInfo.canAccessAllGroups) {
            throw new CoreError(Translate.instant('addon.mod_bigbluebuttonbn.view_nojoin'));
        }

        // The choice may be from before the groups were read. The id that comes out of this check
        // is used for the request and then becomes the choice, so the state shown and the group
        // chosen belong together.
        const groupId = CoreGroups.validateGroupId(this.loader.choice.groupId, groupInfo);
        const meetingInfo = await this.fetchMeetingInfo(bbb.id, groupId);

        // The fields change in one go and only after every request has succeeded; if one fails,
        // they stay as they were.
        return () => {
            this.bbb = bbb;
            this.groupInfo = groupInfo;
            this.meetingInfo = meetingInfo;
            this.loader.choice.groupId = groupId;
            this.description = bbb.intro;
            this.dataRetrieved.emit(bbb);
        };
    }

    /** The user has gone in, or has sent everybody out. */
    private async updateMeetingInfo(updateCache = false): Promise<void> {
        const { bbb } = this;
        const { groupId } = this.loader.choice;
        if (!bbb) {
            return;
        }

        // The old answer has to be dropped first, or the next request could be given it again. If
        // that fails, the request is still made.
        await ignoreErrors(AddonModBBB.invalidateAllGroupsMeetingInfo(bbb.id));
        const meetingInfo = await ignoreErrors(this.fetchMeetingInfo(bbb.id, groupId, updateCache));
        // Another group may have been chosen during the request: an answer for group 5 is dropped
        // if 7 is the choice by now. After a failed request the old state stays.
        if (meetingInfo && groupId === this.loader.choice.groupId) {
            this.meetingInfo = meetingInfo;
        }
    }

    private async fetchMeetingInfo(id: number, groupId: number, updateCache?: boolean): Promise<MeetingInfoRecord> {
        try {
            const info = await AddonModBBB.getMeetingInfo(id, groupId, { cmId: this.module.id, updateCache });
            const { statusrunning, userlimit, participantcount = 0, moderatorcount = 0 } = info;

            // Moderators take up places too: 8 participants and 2 moderators fill a meeting for
            // 10, and the message says so. A limit of 0 means none; without that check, 0 people
            // would equal a limit of 0 and the meeting would seem full.
            if (statusrunning && userlimit > 0 && participantcount + moderatorcount === userlimit) {
                info.statusmessage = Translate.instant('addon.mod_bigbluebuttonbn.userlimitreached');
            }

            return info;
        } catch (error) {
            // This refusal gets the same message as a user without a group gets in `fetchContent`.
            // Other errors go on unchanged.
            if ((error as { errorcode?: string }).errorcode === 'restrictedcontextexception') {
                throw new CoreError(Translate.instant('addon.mod_bigbluebuttonbn.view_nojoin'));
            }

            throw error;
        }
    }
}

function isShown(info: MeetingInfoRecord | undefined, feature: string): boolean {
    // Without any state, nothing is shown. A state without a list of features shows everything,
    // while with a list the feature's own entry decides, and one that isn't listed is hidden.
    return !!info && (!info.features || info.features[feature]);
}
