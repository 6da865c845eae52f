/*
 * Builds the grades report of a workshop for those who teach it. The participants, narrowed by
 * group and then cut to the page, determine the rows. Each row joins a person's submission and
 * grades with the assessments received and those given. Both kinds of assessment pass through
 * describeReview, which differs just in whose id it is handed.
 */
import {
    type Workshop,
    type WorkshopAssessment,
    workshopAssessments,
    workshopSubmissions,
} from '../content/activities/workshop';
import type { Call } from '../kit/call';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { float, int, list, record, text, warnings } from '../kit/types';
import {
    describeAssessment,
    getAssessmentsBy,
    getGradingGrade,
    getParticipants,
    getSubmissionGrade,
    getWorkshopFor,
    teaches,
} from '../kit/workshop';

/**
 * Shape for both directions: in reviewedby, userid is the reviewer; in reviewerof, it is the
 * author of the assessed submission.
 */
const review = {
    userid: int(),
    assessmentid: int(),
    submissionid: int(),
    grade: float().nullable(),
    gradinggrade: float().nullable(),
    gradinggradeover: float().nullable(),
    weight: int(),
};

export default defineFunction({
    parameters: {
        workshopid: int(),
        groupid: int().default(0),
        sortby: text().default('lastname'),
        sortdirection: text().default('ASC'),
        page: int().default(0),
        perpage: int().default(0),
    },
    answer: {
        report: record({
            grades: list({
                userid: int(),
                submissionid: int(),
                submissiontitle: text().optional(),
                submissionmodified: int().optional(),
                submissiongrade: float().nullable(),
                gradinggrade: float().nullable(),
                submissiongradeover: float().nullable(),
                submissiongradeoverby: int().nullable(),
                submissionpublished: int().optional(),
                reviewedby: list(review),
                reviewerof: list(review),
            }),
            totalcount: int(),
        }),
        warnings: warnings(),
    },
    run({ workshopid, groupid, page, perpage }, call) {
        const { site } = call;
        const workshop = getWorkshopFor(call, workshopid);
        if (!teaches(call, workshop)) {
            throw noPermission('mod/workshop:viewallassessments');
        }

        // Kept apart from the shown page, because totalcount has to count the people before
        // paging.
        const people = getParticipants(site, workshop, groupid);
        // Pages count from 0: page 1 with perpage 10 takes the people at indexes 10 to 19. A
        // perpage of 0 gives all of them, whatever the page.
        const shown = perpage ? people.slice(page * perpage, (page + 1) * perpage) : people;

        return {
            report: {
                grades: shown.map(user => {
                    // Example submissions aren't a person's own work for grading, so the first one
                    // that is no example is taken.
                    const submission = site
                        .rows(workshopSubmissions)
                        .where({ workshop: workshopid, user: user.id })
                        .find(({ isExample }) => !isExample);
                    // Without a submission there is nothing to look up, and reviewedby stays
                    // empty.
                    const reviews = submission
                        ? site.rows(workshopAssessments).where({ submission: submission.id })
                        : [];

                    // People without a submission still get a row, with submissionid 0, null for
                    // the submission's grades and no title, time or published mark. The computed
                    // grade and the override are reported side by side; the override doesn't
                    // replace the first. For reviewerof, the author is read from the submission's
                    // row, so an assessment needs its submission to exist.
                    return {
                        userid: user.id,
                        submissionid: submission?.id ?? 0,
                        ...(submission && {
                            submissiontitle: call.html(submission.title),
                            submissionmodified: submission.modified,
                            submissionpublished: Number(!!submission.published),
                        }),
                        submissiongrade: submission ? getSubmissionGrade(site, workshop, submission) : null,
                        gradinggrade: getGradingGrade(site, workshop, user.id),
                        submissiongradeover: submission?.gradeover ?? null,
                        submissiongradeoverby: submission?.gradeoverby ?? null,
                        reviewedby: reviews.map(row => describeReview(call, workshop, row, row.reviewer)),
                        reviewerof: getAssessmentsBy(site, workshop, user.id).map(row =>
                            describeReview(
                                call,
                                workshop,
                                row,
                                site.rows(workshopSubmissions).get(row.submission).user,
                            ),
                        ),
                    };
                }),
                totalcount: people.length,
            },
            warnings: [],
        };
    },
});

/** @param userid Of the person at the other end. */
function describeReview(call: Call, workshop: Workshop, assessment: WorkshopAssessment, userid: number) {
    // Takes the grades from the shared description, so that they match what the other assessment
    // functions report, and renames id to assessmentid.
    const { id, submissionid, grade, gradinggrade, gradinggradeover, weight } = describeAssessment(
        call,
        workshop,
        assessment,
    );

    return { userid, assessmentid: id, submissionid, grade, gradinggrade, gradinggradeover, weight };
}
