import { Injectable } from '@angular/core';
import { CoreOutdatedWorkError, type Outbox } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreActivityAnswersSyncBaseProvider } from '@core/features/course/classes/activity-answers-sync';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { AddonModSurvey, parseAnswers } from './survey';
import { AddonModSurveyOffline, type SurveyAnswersRow } from './survey-offline';

export const SURVEY_ANSWERS: Outbox<SurveyAnswersRow> = {
    table: AddonModSurveyOffline.table,
    getItem: row => ({ ...AddonModSurveyOffline.getItem(row), text: siteId => describeAnswers(row, siteId) }),

    async send(row, siteId) {
        // Asked before: the site tells nobody whose answers it has, and these may come from another device.
        const wasAnswered = await ignoreErrors(isAnswered(row, siteId));

        try {
            await AddonModSurvey.submitAnswersOnline(row.surveyid, JSON.parse(row.answers), siteId);
        } catch (error) {
            throw wasAnswered && isRefusedBySite(error)
                ? new CoreOutdatedWorkError(getErrorMessageFromError(error))
                : error;
        }
    },

    /** A survey takes one set of answers. */
    isOnSite: isAnswered,

    async whenSent(row, siteId) {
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

async function isAnswered({ surveyid, courseid }: SurveyAnswersRow, siteId: string): Promise<boolean> {
    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };

    return !!(await AddonModSurvey.getActivityByField(courseid, 'id', surveyid, options)).surveydone;
}

async function describeAnswers({ surveyid, answers }: SurveyAnswersRow, siteId: string): Promise<string> {
    const readingStrategy = ReadingStrategy.PREFER_CACHE;
    const questions = await AddonModSurvey.getQuestions(surveyid, { readingStrategy, siteId });
    const values = parseAnswers(answers);

    return questions
        .map(({ name = '', text, optionsArray }) => {
            const words = optionsArray.length ? optionsArray[Number(values[name]) - 1] : values[name];

            return words ? `<p>${text}<br>${CoreTextUtils.escapeHTML(words)}</p>` : '';
        })
        .join('');
}
