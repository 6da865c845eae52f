/*
 * Joins what AddonModWorkshop reads in separate calls: the user's own submission is picked out of
 * a list, assessments are completed with their submission or form, and waiting rows are laid over
 * what the site has. Reading one submission or assessment falls back to a list when the direct
 * call fails, and throws the first error if the list doesn't have it either. The class holds no
 * state and stores nothing itself; getReviews builds on getSubmissionById, and
 * getAssessmentWithForm on getAssessmentById.
 */
import { Injectable } from '@angular/core';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import type { WorkshopSubmissionRow } from './database/workshop';
import type {
    ShownWorkshopSubmission,
    WorkshopAssessment,
    WorkshopAssessmentForm,
    WorkshopReview,
    WorkshopSubmission,
} from './types';
import { AddonModWorkshop, type ReviewerOptions } from './workshop';
import { AddonModWorkshopOffline } from './workshop-offline';

interface ReadOptions extends ActivityWsOptions {
    asWritten?: boolean;
}

/** An assessment with its form, ready to be changed. */
export interface WorkshopAssessmentWithForm extends WorkshopAssessment {
    form: WorkshopAssessmentForm;
}

/** Finds what belongs together in a workshop, also where only lists are on the device. */
@Injectable({ providedIn: 'root' })
export class AddonModWorkshopHelperProvider {
    /** Nothing when the user hasn't handed in anything. */
    async getUserSubmission(workshopId: number, options: ReadOptions = {}): Promise<WorkshopSubmission | undefined> {
        // The id is that of the user of the given site, so a siteId other than the current one
        // finds that user's work.
        const userId = (await CoreSites.getSite(options.siteId)).getUserId();

        return (await AddonModWorkshop.getSubmissions(workshopId, options)).find(({ authorid }) => authorid === userId);
    }

    async getSubmissionById(
        workshopId: number,
        submissionId: number,
        options?: ReadOptions,
    ): Promise<WorkshopSubmission> {
        try {
            return await AddonModWorkshop.getSubmission(workshopId, submissionId, options);
        } catch (error) {
            // If the list can't be read either, it counts as empty, so the caller gets the error
            // of the direct call and not that of the fallback.
            const all = await ignoreErrors(AddonModWorkshop.getSubmissions(workshopId, options), []);
            const submission = all.find(({ id }) => id === submissionId);
            if (!submission) {
                throw error;
            }

            return submission;
        }
    }

    /** What somebody is to assess, with the work itself. */
    async getReviews(workshopId: number, { userId, ...options }: ReviewerOptions = {}): Promise<WorkshopReview[]> {
        // The userId goes to this list alone: the reads of the submissions below get the other
        // options without it.
        const assessments = await AddonModWorkshop.getReviewerAssessments(workshopId, { ...options, userId });

        // One submission that is found neither directly nor in the list makes the whole result
        // fail.
        return Promise.all(
            assessments.map(async assessment => ({
                ...assessment,
                submission: await this.getSubmissionById(workshopId, assessment.submissionid, options),
            })),
        );
    }

    /** @param edit Whether the answers are to be changed: then they come as they were written. */
    async getAssessmentWithForm(
        workshopId: number,
        assessmentId: number,
        edit: boolean,
        options?: ActivityWsOptions,
    ): Promise<WorkshopAssessmentWithForm> {
        // With edit, the form is read twice at the same time: the first reading gives the
        // definition, and the second just the answers as they were written.
        const [assessment, form, written] = await Promise.all([
            this.getAssessmentById(workshopId, assessmentId, { ...options, asWritten: edit }),
            AddonModWorkshop.getAssessmentForm(workshopId, assessmentId, options),
            edit
                ? AddonModWorkshop.getAssessmentForm(workshopId, assessmentId, { ...options, asWritten: true })
                : undefined,
        ]);

        return { ...assessment, form: { ...form, current: (written ?? form).current } };
    }

    /** Shows the own submission as it will be when the site has got what waits, with a title in markup like the site's. */
    async applyOfflineData(
        submission: WorkshopSubmission | undefined,
        rows: WorkshopSubmissionRow[],
    ): Promise<ShownWorkshopSubmission | undefined> {
        // A deletion can wait beside a change. The change is then still shown, with both deleted
        // and offline set.
        const change = rows.find(({ action }) => action !== 'delete');
        if (!submission && !change) {
            return undefined;
        }

        // The zeros and empty texts count where the site has no submission yet. The files come
        // after the spread, so that they are a list even if the submission has none.
        const shown: ShownWorkshopSubmission = {
            id: 0,
            workshopid: 0,
            authorid: CoreSites.getCurrentSiteUserId(),
            title: '',
            content: '',
            timemodified: 0,
            ...submission,
            attachmentfiles: submission?.attachmentfiles ?? [],
            deleted: rows.some(({ action }) => action === 'delete'),
        };

        // The waiting title is plain text and is escaped here, since getTitle decodes it again.
        // Stored files that can't be read give an empty list and don't keep the text from being
        // shown.
        return change
            ? {
                  ...shown,
                  title: CoreTextUtils.escapeHTML(change.title),
                  content: CoreTextUtils.replacePluginfileUrls(change.content, submission?.contentfiles),
                  timemodified: change.timemodified,
                  attachmentfiles: await ignoreErrors(AddonModWorkshopOffline.getSubmissionFiles(change), []),
                  offline: true,
              }
            : shown;
    }

    private async getAssessmentById(
        workshopId: number,
        assessmentId: number,
        options: ReadOptions,
    ): Promise<WorkshopAssessment> {
        try {
            return await AddonModWorkshop.getAssessment(workshopId, assessmentId, options);
        } catch (error) {
            const all = await ignoreErrors(AddonModWorkshop.getReviewerAssessments(workshopId, options), []);
            const assessment = all.find(({ id }) => id === assessmentId);
            if (!assessment) {
                throw error;
            }

            return assessment;
        }
    }
}

export const AddonModWorkshopHelper = makeSingleton(AddonModWorkshopHelperProvider);

/** As it was typed: sites tell it as markup. */
export const getTitle = ({ title }: Pick<WorkshopSubmission, 'title'>): string =>
    CoreTextUtils.decodeHTMLEntities(title);
