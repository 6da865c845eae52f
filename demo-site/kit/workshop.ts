/*
 * Decides what a caller may see of a workshop, works out its grades and describes its submissions,
 * assessments, forms and phases for answers. Access is checked along the chain from assessment to
 * submission to workshop, each step relying on the one before. Percentages and grades are worked
 * out from the reviewers' answers on each call, so a new answer or another phase shows at once;
 * only overrides are stored. The describing functions don't check whether the caller may see the
 * record at all, so callers have to fetch it through the checked getters first.
 */
import {
    AddonModWorkshopPhase,
    getWorkshopFieldName,
    WORKSHOP_TASK_STATES,
} from '../../src/core/site-protocol/workshop';
import {
    type Workshop,
    type WorkshopAnswer,
    type WorkshopAssessment,
    workshopAssessments,
    workshops,
    type WorkshopSubmission,
    workshopSubmissions,
} from '../content/activities/workshop';
import { enrolments } from '../content/courses';
import { groups } from '../content/groups';
import type { User } from '../content/people';
import type { Site } from '../site';
import { getModuleFor, isTeacher } from './access';
import { getModuleId } from './activities';
import { describeFile } from './assign';
import type { Call } from './call';
import { contextId } from './contexts';
import { saveDraftFiles } from './drafts';
import { noPermission } from './errors';
import { bool, file, float, int, list, text, type Value } from './types';

/**
 * The phases are compared with `<` and `>=` below, so their values have to rise in the order in
 * which a workshop runs through them.
 */
const { PHASE_SETUP, PHASE_SUBMISSION, PHASE_ASSESSMENT, PHASE_EVALUATION, PHASE_CLOSED } = AddonModWorkshopPhase;
const { DONE, INFO, MISSED } = WORKSHOP_TASK_STATES;

/**
 * Files are stored and looked up under this context, so saving and describing have to use the same
 * one.
 */
const getContext = ({ id }: Pick<Workshop, 'id'>): number => contextId('module', getModuleId('workshop', id));

/** A workshop that the caller may open. */
export function getWorkshopFor({ site, user }: Call, id: number): Workshop {
    // The result is dropped: the call is here for its access check and has to come before the row
    // is handed out.
    getModuleFor(site, user, getModuleId('workshop', id));

    return site.rows(workshops).get(id);
}

/**
 * It goes by the course, not by the single workshop. The rules on visibility, anonymity and grades
 * all build on it.
 */
export const teaches = ({ site, user }: Call, { course }: Workshop): boolean => isTeacher(site, user, course);

/**
 * Teachers hand in work only where the workshop is for all; everybody else does so in any case.
 */
export const submits = (call: Call, workshop: Workshop): boolean => !!workshop.isForAll || !teaches(call, workshop);

/**
 * An example that the user has written doesn't count as his work, so the result can be undefined
 * although he has rows here.
 */
export function getOwnSubmission({ site, user }: Call, { id }: Workshop): WorkshopSubmission | undefined {
    return site.rows(workshopSubmissions).where({ workshop: id, user: user.id }).find(isWork);
}

const isWork = ({ isExample }: WorkshopSubmission): boolean => !isExample;

/** All submissions that the caller may see: teachers that of everybody, others their own and those that they assess. */
export function getSubmissions(call: Call, workshop: Workshop): WorkshopSubmission[] {
    // Examples are left out even for teachers. `getSubmissionFor` has no such filter and finds
    // them by id.
    return call.site
        .rows(workshopSubmissions)
        .where({ workshop: workshop.id })
        .filter(submission => isWork(submission) && canSee(call, workshop, submission));
}

/**
 * One of four reasons is enough. A published work opens to others only when the workshop is
 * closed, and being its reviewer helps only from the assessment phase on: somebody who was given a
 * work during the submission phase can't read it yet.
 */
function canSee(call: Call, workshop: Workshop, { id, published, user }: WorkshopSubmission): boolean {
    return (
        teaches(call, workshop) ||
        user === call.user.id ||
        (workshop.phase === PHASE_CLOSED && !!published) ||
        (workshop.phase >= PHASE_ASSESSMENT &&
            !!call.site.rows(workshopAssessments).first({ submission: id, reviewer: call.user.id }))
    );
}

/** A submission that the caller may read. */
export function getSubmissionFor(call: Call, id: number): { submission: WorkshopSubmission; workshop: Workshop } {
    // The submission comes first because it names its workshop. An unknown id therefore fails as a
    // missing record before any permission is looked at.
    const submission = call.site.rows(workshopSubmissions).get(id);
    const workshop = getWorkshopFor(call, submission.workshop);

    // Being allowed to open the workshop isn't enough to read each work in it.
    if (!canSee(call, workshop, submission)) {
        throw noPermission('mod/workshop:viewallsubmissions');
    }

    return { submission, workshop };
}

/** An assessment that the caller may read: by himself, or of his own work once all are done. */
export function getAssessmentFor(call: Call, id: number) {
    // Whoever can't see the submission is refused here already. That includes its reviewer as long
    // as the assessment phase hasn't begun.
    const assessment = call.site.rows(workshopAssessments).get(id);
    const { submission, workshop } = getSubmissionFor(call, assessment.submission);
    // Authors learn what reviewers wrote only after the workshop is closed.
    const isOwnWork = submission.user === call.user.id && workshop.phase === PHASE_CLOSED;

    // This is stricter than the rule for submissions: a published work can be read by others in a
    // closed workshop, but its assessments can't.
    if (!teaches(call, workshop) && assessment.reviewer !== call.user.id && !isOwnWork) {
        throw noPermission('mod/workshop:viewallassessments');
    }

    return { assessment, submission, workshop };
}

/**
 * `itemid` has to be the id of the submission or assessment that the files belong to, since the
 * describing functions look them up by it.
 */
export function saveFiles(
    { site, user }: Call,
    workshop: Workshop,
    filearea: string,
    itemid: number,
    draftId: number,
): void {
    // A draft id of 0 means that no files were sent along, and what is stored stays as it is.
    if (draftId) {
        saveDraftFiles(site, user, draftId, {
            ...{ contextid: getContext(workshop), component: 'mod_workshop' },
            ...{ filearea, itemid },
        });
    }
}

// Grades.

/** What a reviewer has given, as a part of a hundred. Nothing until he has assessed. */
export function getPercentage(workshop: Workshop, { answers }: WorkshopAssessment): number | null {
    // Null keeps "not assessed yet" apart from a grade of 0: `getGiven` drops the one and counts
    // the other.
    if (!answers.length) {
        return null;
    }

    // This goes through the aspects, not the answers, so an aspect without an answer still counts
    // in the average, as an answer with grade 0 and level 0.
    const parts = workshop.aspects.map((aspect, index) => getPart(workshop, aspect, answers[index] ?? {}));

    // All aspects weigh the same. Parts of 0.5, 1 and 0 make 100 * 1.5 / 3 = 50.
    return (100 * parts.reduce((sum, part) => sum + part, 0)) / parts.length;
}

/**
 * Gives the share of one aspect, where 1 is full marks. What `grade` means depends on the
 * strategy, and the rubric uses `level` in its place.
 */
function getPart({ strategy }: Workshop, aspect: Workshop['aspects'][number], answer: WorkshopAnswer): number {
    const { grade = 0, level = 0 } = answer;

    switch (strategy) {
        case 'accumulative':
            // Grades on a scale count from 1, so its first entry is worth nothing: grade 3 of four
            // entries gives 2 / 3. Without a scale, 7 of at most 10 gives 0.7.
            return aspect.scale ? (grade - 1) / (aspect.scale.length - 1) : grade / (aspect.max ?? 10);
        case 'comments':
            // Comments carry no grade, so an assessment with any answers comes to 100.
            return 1;
        case 'numerrors':
            // The grade is the share itself here: 1 counts in full, 0 not at all.
            return grade;
        case 'stars':
            return grade / 5;
        case 'rubric': {
            const levels = aspect.levels ?? [];

            // Levels count from 1, as in the ids that `getFormFields` hands out. Level 0, for
            // nothing chosen, finds no entry and gives 0. With level grades of 0, 2 and 4, level 2
            // gives 2 / 4 = 0.5.
            return (levels[level - 1]?.grade ?? 0) / Math.max(...levels.map(one => one.grade));
        }
    }
}

/** How far a reviewer was from the others. */
function getReviewerPercentage(site: Site, workshop: Workshop, assessment: WorkshopAssessment): number | null {
    const own = getPercentage(workshop, assessment);
    // The reviewer's own percentage is among these, so a single reviewer always agrees with the
    // average.
    const all = getGiven(site, workshop, assessment.submission);

    // The result is closeness, with 100 for full agreement. If two reviewers gave 60 and 80, the
    // average is 70 and both get 90. Before the evaluation phase there is no result.
    return own === null || workshop.phase < PHASE_EVALUATION ? null : 100 - Math.abs(own - getAverage(all));
}

/**
 * Dividing by at least 1 makes the average of an empty list 0 instead of NaN.
 */
const getAverage = (values: number[]): number => values.reduce((sum, value) => sum + value, 0) / (values.length || 1);

/**
 * `flatMap` with an empty list drops the assessments without answers. It has to be `??`, since
 * `||` would lose a percentage of 0 as well: null, 0 and 80 become 0 and 80.
 */
function getGiven(site: Site, workshop: Workshop, submission: number): number[] {
    return site
        .rows(workshopAssessments)
        .where({ submission })
        .flatMap(other => getPercentage(workshop, other) ?? []);
}

/** Out of the highest grade of the workshop. */
export function getSubmissionGrade(site: Site, workshop: Workshop, { id }: WorkshopSubmission): number | null {
    const given = getGiven(site, workshop, id);

    // An average of 70 in a workshop with a highest grade of 80 gives 56. A teacher's override
    // isn't worked in here; `describeSubmission` hands it out next to this grade.
    return given.length && workshop.phase >= PHASE_EVALUATION
        ? round((getAverage(given) * (workshop.grade ?? 80)) / 100)
        : null;
}

/** For all that somebody has assessed. */
export function getGradingGrade(site: Site, workshop: Workshop, userId: number): number | null {
    const own = getAssessmentsBy(site, workshop, userId);
    // An override replaces the calculated percentage and is averaged with the others, so it is on
    // the same scale up to 100. It counts even before the evaluation phase, when the calculated
    // ones are still null and drop out.
    const given = own.flatMap(row => row.gradinggradeover ?? getReviewerPercentage(site, workshop, row) ?? []);

    // Percentages of 90 and 70 average 80, which gives 16 where `gradinggrade` is 20.
    return given.length ? round((getAverage(given) * workshop.gradinggrade) / 100) : null;
}

/**
 * Keeps two decimals: 56.666 becomes 56.67.
 */
const round = (value: number): number => Math.round(value * 100) / 100;

/**
 * An assessment knows only its submission, so the workshop is found through that. One whose
 * submission no longer exists is skipped. Assessments without answers are included, which
 * `getPlan` needs to count the pending ones.
 */
export function getAssessmentsBy(site: Site, { id }: Workshop, reviewer: number): WorkshopAssessment[] {
    const submissions = site.rows(workshopSubmissions);

    return site
        .rows(workshopAssessments)
        .where({ reviewer })
        .filter(({ submission }) => submissions.find(submission)?.workshop === id);
}

// Records.

export const submissionRecord = {
    id: int(),
    workshopid: int(),
    example: bool(),
    authorid: int(),
    timecreated: int(),
    timemodified: int(),
    title: text(),
    content: text(),
    contentformat: int(),
    contenttrust: int(),
    contentfiles: list(file).optional(),
    attachment: int(),
    attachmentfiles: list(file).optional(),
    grade: float().nullable().optional(),
    gradeover: float().nullable().optional(),
    gradeoverby: int().nullable().optional(),
    feedbackauthor: text().nullable().optional(),
    feedbackauthorformat: int().optional(),
    published: bool().optional(),
    gradinggrade: float().nullable().optional(),
    late: int().optional(),
};

export function describeSubmission(
    call: Call,
    workshop: Workshop,
    submission: WorkshopSubmission,
): Value<typeof submissionRecord> {
    const { site, user } = call;
    const context = getContext(workshop);
    const getFiles = (filearea: string) =>
        site.files
            .where({ contextid: context, component: 'mod_workshop', filearea, itemid: submission.id })
            .map(stored => describeFile(call, stored));
    // Teachers and the author himself see who wrote a work even in an anonymous workshop; others
    // get 0 as the author's id.
    const isHidden = !!workshop.isAnonymous && submission.user !== user.id && !teaches(call, workshop);
    // Authors see their grade only once the workshop is closed, although it can be calculated from
    // the evaluation phase on.
    const seesGrade = teaches(call, workshop) || (workshop.phase === PHASE_CLOSED && submission.user === user.id);
    // Fetched ahead because it fills two members, the list and the 0 or 1 in `attachment`.
    const attachmentfiles = getFiles('submission_attachment');

    // The grade members are missing altogether for those who may not see them. Where they are
    // present, null means that there is no grade or override yet.
    return {
        id: submission.id,
        workshopid: workshop.id,
        example: !!submission.isExample,
        authorid: isHidden ? 0 : submission.user,
        timecreated: submission.created,
        timemodified: submission.modified,
        title: call.name(submission.title),
        content: call.html(submission.content, `${context}/mod_workshop/submission_content/${submission.id}`),
        contentformat: 1,
        contenttrust: 0,
        contentfiles: getFiles('submission_content'),
        attachment: Number(attachmentfiles.length > 0),
        attachmentfiles,
        ...(seesGrade && {
            grade: getSubmissionGrade(site, workshop, submission),
            gradeover: submission.gradeover ?? null,
            gradeoverby: submission.gradeoverby ?? null,
            feedbackauthor: submission.feedback ? call.html(submission.feedback) : null,
            feedbackauthorformat: 1,
        }),
        published: !!submission.published,
        late: 0,
    };
}

/**
 * The grades may be null but not missing, unlike those of a submission, so `describeAssessment`
 * has to set them even before anything was assessed.
 */
export const assessmentRecord = {
    id: int(),
    submissionid: int(),
    reviewerid: int(),
    weight: int(),
    timecreated: int(),
    timemodified: int(),
    grade: float().nullable(),
    gradinggrade: float().nullable(),
    gradinggradeover: float().nullable(),
    gradinggradeoverby: int().nullable(),
    feedbackauthor: text(),
    feedbackauthorformat: int(),
    feedbackauthorattachment: int(),
    feedbackcontentfiles: list(file),
    feedbackattachmentfiles: list(file),
    feedbackreviewer: text().optional(),
    feedbackreviewerformat: int().optional(),
};

export function describeAssessment(
    call: Call,
    workshop: Workshop,
    assessment: WorkshopAssessment,
): Value<typeof assessmentRecord> {
    const { site, user } = call;
    // The author of the work doesn't learn who assessed it in an anonymous workshop. The reviewer
    // still sees his own id.
    const isHidden = !!workshop.isAnonymous && assessment.reviewer !== user.id && !teaches(call, workshop);
    const attachments = site.files
        .where({
            ...{ contextid: getContext(workshop), component: 'mod_workshop' },
            ...{ filearea: 'overallfeedback_attachment', itemid: assessment.id },
        })
        .map(stored => describeFile(call, stored));

    // Both times stay 0 until there are answers. `feedbackauthorattachment` is the number of
    // files, not just 0 or 1 as with a submission, and absent feedback becomes an empty text
    // because the record requires one.
    return {
        id: assessment.id,
        submissionid: assessment.submission,
        reviewerid: isHidden ? 0 : assessment.reviewer,
        weight: assessment.weight,
        timecreated: assessment.answers.length ? assessment.modified : 0,
        timemodified: assessment.answers.length ? assessment.modified : 0,
        grade: getPercentage(workshop, assessment),
        gradinggrade: getReviewerPercentage(site, workshop, assessment),
        gradinggradeover: assessment.gradinggradeover ?? null,
        gradinggradeoverby: assessment.gradinggradeoverby ?? null,
        feedbackauthor: call.html(assessment.feedback ?? ''),
        feedbackauthorformat: 1,
        feedbackauthorattachment: attachments.length,
        feedbackcontentfiles: [],
        feedbackattachmentfiles: attachments,
        feedbackreviewer: call.html(assessment.feedbackreviewer ?? ''),
        feedbackreviewerformat: 1,
    };
}

// The forms.

type Fields = { name: string; value: string }[];

/** What a form asks for, by the number of the aspect. */
export function getFormFields(call: Call, workshop: Workshop): Fields {
    // The form is one flat list, so each name has to carry the position of its aspect, and for
    // rubric levels that of the level too.
    return workshop.aspects.flatMap((aspect, index) => {
        const { levels = [], words } = aspect;
        // Positions in names start at 0, while the values of `dimensionid` and `levelid` below
        // start at 1.
        const name = (field: string, level?: number): string => getWorkshopFieldName(field, index, level);

        // Which fields an aspect gets depends on its data: a `grade` of -1 stands for a scale and
        // any other value is the maximum, a pair of words fills `grade0` and `grade1`, and each
        // level adds three fields. Level grades are written with five decimals, so 2 becomes
        // "2.00000".
        return [
            { name: name('dimensionid'), value: String(index + 1) },
            { name: name('description'), value: call.html(aspect.description) },
            ...(workshop.strategy === 'accumulative'
                ? [{ name: name('grade'), value: String(aspect.scale ? -1 : (aspect.max ?? 10)) }]
                : []),
            ...(words
                ? [
                      { name: name('grade0'), value: words[0] },
                      { name: name('grade1'), value: words[1] },
                  ]
                : []),
            ...levels.flatMap(({ definition, grade }, level) => [
                { name: name('levelid', level), value: String(level + 1) },
                { name: name('grade', level), value: grade.toFixed(5) },
                { name: name('definition', level), value: call.html(definition) },
            ]),
        ];
    });
}

export function getFormValues(call: Call, { strategy }: Workshop, { answers, id }: WorkshopAssessment): Fields {
    // The position of an answer is that of its aspect, so these names match the ones from
    // `getFormFields`. An assessment without answers gives no fields.
    return answers.flatMap(({ comment, grade, level }, index) => {
        const name = (field: string): string => getWorkshopFieldName(field, index);

        // The id is made up from the assessment and the position: the third answer of assessment
        // 12 gets 1202. Ids stay distinct as long as there are no more than a hundred answers. A
        // grade of 0 is sent, and only an undefined one is left out.
        return [
            { name: name('gradeid'), value: String(id * 100 + index) },
            ...(strategy === 'rubric'
                ? [{ name: name('chosenlevelid'), value: String(level ?? '') }]
                : [{ name: name('peercomment'), value: call.html(comment ?? '') }]),
            ...(grade === undefined ? [] : [{ name: name('grade'), value: grade.toFixed(5) }]),
        ];
    });
}

// The plan.

const task = {
    code: text(),
    title: text(),
    link: text(),
    details: text().optional(),
    completed: text().optional(),
};

export const phaseRecord = { code: int(), title: text(), tasks: list(task), active: bool() };

export function getPlan(call: Call, workshop: Workshop): Value<typeof phaseRecord>[] {
    const { site, user } = call;
    const { examplesmode, phase } = workshop;
    const isForTeacher = teaches(call, workshop);
    const assessments = getAssessmentsBy(site, workshop, user.id);
    // Work that was given to the caller but has no answers yet is pending.
    const open = assessments.filter(({ answers }) => !answers.length).length;
    const url = `${site.url}/mod/workshop/view.php?id=${getModuleId('workshop', workshop.id)}`;
    // A task that isn't done counts as missed only after its phase has passed. Without a
    // submission, "submit" has no `completed` member during the submission phase and becomes
    // missed from the next one on.
    const getState = (isDone: boolean, code: number): { completed?: string } =>
        isDone ? { completed: DONE } : phase > code ? { completed: MISSED } : {};

    // All five phases are listed for everybody; only their tasks differ by role, settings and
    // progress. Peers to assess appear for whoever has been given some, teachers included, and not
    // before the assessment phase. The last step marks the phase that the workshop is in.
    return [
        {
            code: PHASE_SETUP,
            title: 'Setup phase',
            tasks: isForTeacher
                ? [{ code: 'editform', title: 'Edit assessment form', link: url, completed: DONE }]
                : [],
        },
        {
            code: PHASE_SUBMISSION,
            title: 'Submission phase',
            tasks: [
                ...(isForTeacher || examplesmode === undefined
                    ? []
                    : [{ code: 'examples', title: 'Assess example submissions', link: '' }]),
                ...(submits(call, workshop)
                    ? [
                          {
                              code: 'submit',
                              title: 'Submit your work',
                              link: `${site.url}/mod/workshop/submission.php`,
                              ...getState(!!getOwnSubmission(call, workshop), PHASE_SUBMISSION),
                          },
                      ]
                    : []),
                ...(isForTeacher
                    ? [
                          {
                              code: 'allocate',
                              title: 'Allocate submissions',
                              link: url,
                              ...getState(true, PHASE_SUBMISSION),
                          },
                      ]
                    : []),
            ],
        },
        {
            code: PHASE_ASSESSMENT,
            title: 'Assessment phase',
            tasks:
                phase >= PHASE_ASSESSMENT && assessments.length
                    ? [
                          {
                              code: 'assesspeers',
                              title: 'Assess peers',
                              link: '',
                              details: `total: ${assessments.length}<br>pending: ${open}`,
                              ...getState(!open, PHASE_ASSESSMENT),
                          },
                      ]
                    : [],
        },
        {
            code: PHASE_EVALUATION,
            title: 'Grading evaluation phase',
            tasks: isForTeacher
                ? [{ code: 'calculategrades', title: 'Calculate grades', link: url }]
                : [{ code: 'evaluateinfo', title: 'Please wait for the end of the phase', link: '', completed: INFO }],
        },
        { code: PHASE_CLOSED, title: 'Closed', tasks: [] },
    ].map(one => ({ ...one, active: one.code === phase }));
}

// The report.

/** Those whose work a teacher sees of a group: of all with 0. */
export function getParticipants(site: Site, { course }: Workshop, groupId: number): User[] {
    // With group 0 this is 0 and the filter below lets everybody through. A group without members
    // gives an empty list, which is truthy, so nobody is left. An unknown group fails as a missing
    // record.
    const members = groupId && site.rows(groups).get(groupId).members;

    // Only students are listed, whether or not they have handed anything in.
    return site
        .rows(enrolments)
        .where({ course, role: 'student' })
        .map(({ user }) => site.users.get(user))
        .filter(({ id }) => !members || members.includes(id));
}
