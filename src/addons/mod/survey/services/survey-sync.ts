/*
 * Defines how a stored set of answers gets to the site, and how to tell whether it is there
 * already. SURVEY_ANSWERS holds these steps for one row, and the sync provider lists it as its
 * only outbox. This code and the survey service import each other, which works because each uses
 * the other only inside functions, after both have loaded.
 */
import { Injectable } from '@angular/core';
import type { Outbox } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreActivityAnswersSyncBaseProvider } from '@core/features/course/classes/activity-answers-sync';
import { getUpdatesSince } from '@core/features/course/classes/activity-sync';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { SITE_TIME_TOLERANCE } from '@core/utils/site-clock';
import { AddonModSurvey, parseAnswers } from './survey';
import { AddonModSurveyOffline, type SurveyAnswersRow } from './survey-offline';

export const SURVEY_ANSWERS: Outbox<SurveyAnswersRow> = {
    table: AddonModSurveyOffline.table,
    // The description is a function, so the questions are read only when somebody wants the text.
    getItem: row => ({ ...AddonModSurveyOffline.getItem(row), text: siteId => describeAnswers(row, siteId) }),

    send: ({ surveyid, answers }, siteId) => AddonModSurvey.submitAnswersOnline(surveyid, JSON.parse(answers), siteId),

    /** A survey takes one set of answers. Older ones come from another device. */
    async isOnSite({ surveyid, courseid }, siteId, _lastId, since) {
        // A stored copy will do, since only the course module's id is taken from it.
        const stored = { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
        const { coursemodule } = await AddonModSurvey.getActivityByField(courseid, 'id', surveyid, stored);
        // Starts a little earlier than asked, so that a site whose clock is behind the device's
        // isn't overlooked. The factor turns seconds into milliseconds.
        const start = (since - SITE_TIME_TOLERANCE) * 1000;

        return (await getUpdatesSince(courseid, coursemodule, start, siteId)).includes('answers');
    },

    async whenSent(row, siteId) {
        // The stored list is corrected before it is marked as outdated, so it says "answered" even
        // if it can't be read anew.
        await AddonModSurvey.keepAnswered(row, siteId);
        await AddonModSurvey.invalidateActivities(row.courseid, siteId);
    },

    renew: ({ surveyid, courseid }, options) => AddonModSurvey.getActivityByField(courseid, 'id', surveyid, options),
};

/** Sends the answers to surveys. */
@Injectable({ providedIn: 'root' })
export class AddonModSurveySyncProvider extends CoreActivityAnswersSyncBaseProvider {
    protected override readonly componentTranslatableString = 'survey';
    override readonly syncedEvent = 'addon_mod_survey_autom_synced';
    protected override readonly outboxes = [SURVEY_ANSWERS];

    constructor() {
        super('AddonModSurveySyncProvider');
    }
}

export const AddonModSurveySync = makeSingleton(AddonModSurveySyncProvider);

async function describeAnswers({ surveyid, answers }: SurveyAnswersRow, siteId: string): Promise<string> {
    const readingStrategy = ReadingStrategy.PREFER_CACHE;
    const questions = await AddonModSurvey.getQuestions(surveyid, { readingStrategy, siteId });
    const values = parseAnswers(answers);

    return questions
        .map(({ name = '', text, optionsArray }) => {
            // Options count from 1: '3' in never, seldom, often is index 2, "often". '0' and a
            // missing answer find no option, so the question is left out below. Without options,
            // the value is the user's own text.
            const words = optionsArray.length ? optionsArray[Number(values[name]) - 1] : values[name];

            // The question is markup already and goes in as it is; the answer is plain text and
            // must be escaped.
            return words ? `<p>${text}<br>${CoreTextUtils.escapeHTML(words)}</p>` : '';
        })
        .join('');
}
