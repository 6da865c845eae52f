/*
 * Fetches lists of people for the feedback screens with a profile picture on their entries, and
 * turns the parameters of a link into a page of the app. Both list methods pass their options on
 * to AddonModFeedback and send the people through addImageProfile; the rest of the answer, such as
 * the total, stays as it came.
 */
import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreUser } from '@core/features/user/services/user';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModFeedback, type FeedbackGroupOptions } from './feedback';
import type { FeedbackNonRespondents, FeedbackResponsesAnalysis } from './types';

/** What the screens of feedback forms share. */
@Injectable({ providedIn: 'root' })
export class AddonModFeedbackHelperProvider {
    async getNonRespondents(feedbackId: number, options: FeedbackGroupOptions): Promise<FeedbackNonRespondents> {
        const answer = await AddonModFeedback.getNonRespondents(feedbackId, options);

        return { ...answer, users: await this.addImageProfile(answer.users) };
    }

    async getResponsesAnalysis(feedbackId: number, options: FeedbackGroupOptions): Promise<FeedbackResponsesAnalysis> {
        const answer = await AddonModFeedback.getResponsesAnalysis(feedbackId, options);

        return { ...answer, attempts: await this.addImageProfile(answer.attempts) };
    }

    /** Opens all responses, or the one that a link of the site names. */
    async handleShowEntriesLink(
        { id, showcompleted }: { id?: string; showcompleted?: string },
        siteId?: string,
    ): Promise<void> {
        await CoreDomUtils.tryWhileLoading(async () => {
            const readingStrategy = ReadingStrategy.PREFER_CACHE;
            const cmId = Number(id);
            const module = await CoreCourse.getModuleBasicInfo(cmId, { siteId, readingStrategy });
            // The link doesn't name the course, so it comes from the module. With course 5, id
            // "12" and showcompleted "7" lead to mod_feedback/5/12/attempt/7; without
            // showcompleted the path ends in /attempts.
            const path = `mod_feedback/${module.course}/${cmId}`;

            await CoreNavigator.navigateToSitePath(
                showcompleted ? `${path}/attempt/${Number(showcompleted)}` : `${path}/attempts`,
                { siteId },
            );
        }, 'core.course.errorgetmodule');
    }

    /** Adds people's pictures where the app can see their profiles. */
    async addImageProfile<Entry extends { userid?: number; courseid: number; profileimageurl?: string }>(
        entries: Entry[],
    ): Promise<Entry[]> {
        return Promise.all(
            entries.map(async entry => {
                // A profile that can't be read leaves its entry without a picture instead of
                // failing the whole list. An entry without a userid is looked up as 0.
                const profile = await ignoreErrors(CoreUser.getProfile(entry.userid ?? 0, entry.courseid, true));

                // A copy, so the entries passed in stay unchanged. The picture found replaces
                // theirs, even when it is undefined.
                return { ...entry, profileimageurl: profile?.profileimageurl };
            }),
        );
    }
}

export const AddonModFeedbackHelper = makeSingleton(AddonModFeedbackHelperProvider);
