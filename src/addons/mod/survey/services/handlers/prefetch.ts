/*
 * Fetches what a survey needs to be opened without a connection: the survey, the files of its
 * introduction and, while it is unanswered, its questions. The services are imported inside the
 * methods, and at the top only as a type, so registering this handler doesn't load them.
 */
import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreFilepool } from '@core/services/filepool';
import { makeSingleton } from '@core/singletons/singletons';
import { SURVEY_COMPONENT } from '../../component';
import type { AddonModSurveyProvider } from '../survey';

/** Makes surveys available without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModSurveyPrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModSurvey';
    override modName = 'survey';
    override component = SURVEY_COMPONENT;
    /**
     * Matches "configuration" and "answers" as whole names, and whatever ends in "files", such as
     * "introfiles". A name like "questions" doesn't match.
     */
    override updatesNames = /^configuration$|^.*files$|^answers$/;

    override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        return this.prefetchPackage(module, courseId, async siteId => {
            const { AddonModSurvey } = await import('../survey');
            // Shared by both readings below, so that neither is content with a stored copy.
            const options = { cmId: module.id, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
            // Has to come first: the files and the need for questions both depend on it.
            const survey = await AddonModSurvey.getSurvey(courseId, module.id, options);
            const files = this.getIntroFilesFromInstance(module, survey);

            // For an answered survey the second entry is just false, which Promise.all accepts
            // like a finished promise.
            await Promise.all([
                CoreFilepool.addFilesToQueue(siteId, files, this.component, module.id),
                // Nobody sees the questions again.
                !survey.surveydone && AddonModSurvey.getQuestions(survey.id, options),
            ]);
        });
    }

    protected override async loadService(): Promise<AddonModSurveyProvider> {
        return (await import('../survey')).AddonModSurvey;
    }

    async sync(module: CourseModuleRecord, _courseId: number, siteId?: string): Promise<unknown> {
        const { AddonModSurveySync } = await import('../survey-sync');

        return AddonModSurveySync.syncSurvey(module.instance ?? 0, undefined, siteId);
    }
}

export const AddonModSurveyPrefetchHandler = makeSingleton(AddonModSurveyPrefetchHandlerService);
