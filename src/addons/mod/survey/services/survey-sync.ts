import { Injectable } from '@angular/core';
import { CoreOutdatedWorkError, type Outbox, type SyncResult } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { SURVEY_TABLE, type SurveyAnswersRow } from './database/survey';
import { AddonModSurvey, type SurveyAnswer } from './survey';
import { AddonModSurveyHelper } from './survey-helper';

export const SURVEY_ANSWERS: Outbox<SurveyAnswersRow> = {
    table: SURVEY_TABLE,
    getItem: ({ surveyid: surveyId, userid: userId, courseid: courseId, name, answers }) => ({
        syncId: AddonModSurveySync.getSyncId(surveyId, userId),
        instanceId: surveyId,
        text: siteId => describeAnswers(surveyId, JSON.parse(answers) as SurveyAnswer[], siteId),
        event: { surveyId, userId },
        name,
        userId,
        courseId,
    }),

    async send({ surveyid, courseid, answers }, siteId) {
        // Asked before: the site tells nobody whose answers it has, and these may come from another device.
        const wasAnswered = await ignoreErrors(isAnswered(courseid, surveyid, siteId));

        try {
            await AddonModSurvey.submitAnswersOnline(surveyid, JSON.parse(answers), siteId);
        } catch (error) {
            throw wasAnswered && isRefusedBySite(error)
                ? new CoreOutdatedWorkError(getErrorMessageFromError(error))
                : error;
        }
        await AddonModSurvey.invalidateSurveyData(courseid, siteId);
    },

    /** A survey takes one set of answers. */
    isOnSite: ({ surveyid, courseid }, siteId) => isAnswered(courseid, surveyid, siteId),
    renew: ({ surveyid, courseid }, options) => AddonModSurvey.getSurveyById(courseid, surveyid, options),
};

/** Sends the answers to surveys. */
@Injectable({ providedIn: 'root' })
export class AddonModSurveySyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_survey_autom_synced';

    protected override readonly componentTranslatableString = 'survey';
    override readonly syncedEvent = AddonModSurveySyncProvider.AUTO_SYNCED;
    protected override readonly outboxes = [SURVEY_ANSWERS];

    constructor() {
        super('AddonModSurveySyncProvider');
    }

    /** By default, for the account's own user. */
    syncSurvey(surveyId: number, userId?: number, siteId?: string): Promise<SyncResult> {
        return this.syncUser(surveyId, userId, siteId);
    }
}

export const AddonModSurveySync = makeSingleton(AddonModSurveySyncProvider);

async function isAnswered(courseId: number, surveyId: number, siteId: string): Promise<boolean> {
    const readingStrategy = ReadingStrategy.ONLY_NETWORK;

    return !!(await AddonModSurvey.getSurveyById(courseId, surveyId, { readingStrategy, siteId })).surveydone;
}

async function describeAnswers(surveyId: number, answers: SurveyAnswer[], siteId: string): Promise<string> {
    const readingStrategy = ReadingStrategy.PREFER_CACHE;
    const questions = AddonModSurveyHelper.formatQuestions(
        await AddonModSurvey.getQuestions(surveyId, { readingStrategy, siteId }),
    );

    return questions
        .map(({ name, text, optionsArray }) => {
            const value = answers.find(({ key }) => key === name)?.value ?? '';
            const words = optionsArray.length ? optionsArray[Number(value) - 1] : CoreTextUtils.escapeHTML(value);

            return words ? `<p>${text}<br>${words}</p>` : '';
        })
        .join('');
}
