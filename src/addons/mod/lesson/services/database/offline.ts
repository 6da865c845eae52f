import type { WaitingRows } from '@core/classes/outbox/outbox';
import type { SiteSchema } from '@core/services/sites/schemas';

/** Pages that were answered or read, until the site has them. */
export const STEPS_TABLE = 'addon_mod_lesson_steps';

/** Attempts that have come to their end, until the site knows. */
export const FINISHED_TABLE = 'addon_mod_lesson_finished';

/** Where the user is in an attempt on this device. */
export const PLACES_TABLE = 'addon_mod_lesson_places';

/** Those where something may stand half-written. */
export const WRITTEN_PLACES: WaitingRows & { where: string } = {
    table: PLACES_TABLE,
    where: `drafts LIKE '%"answer%'`,
    isNote: true,
};

/** Attempts whose end the site has heard of since: they can be looked at again. */
export const REVIEWS_TABLE = 'addon_mod_lesson_reviews';

export const SITE_SCHEMA: SiteSchema = {
    name: 'AddonModLessonOfflineProvider',
    version: 2,
    tables: [
        {
            name: STEPS_TABLE,
            columns: [
                { name: 'lessonid', type: 'INTEGER' },
                { name: 'timecreated', type: 'INTEGER' },
                { name: 'retake', type: 'INTEGER' },
                { name: 'pageid', type: 'INTEGER' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'type', type: 'INTEGER' },
                { name: 'data', type: 'TEXT' },
                { name: 'tries', type: 'INTEGER' },
                { name: 'newpageid', type: 'INTEGER' },
                { name: 'correct', type: 'INTEGER' },
                { name: 'answerid', type: 'INTEGER' },
                { name: 'useranswer', type: 'TEXT' },
            ],
            primaryKeys: ['lessonid', 'timecreated'],
        },
        {
            name: FINISHED_TABLE,
            columns: [
                { name: 'lessonid', type: 'INTEGER', primaryKey: true },
                { name: 'retake', type: 'INTEGER' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'outoftime', type: 'INTEGER' },
                { name: 'timecreated', type: 'INTEGER' },
            ],
        },
        {
            name: PLACES_TABLE,
            columns: [
                { name: 'lessonid', type: 'INTEGER', primaryKey: true },
                { name: 'retake', type: 'INTEGER' },
                { name: 'timestart', type: 'INTEGER' },
                { name: 'pageid', type: 'INTEGER' },
                { name: 'drafts', type: 'TEXT' },
            ],
        },
        {
            name: REVIEWS_TABLE,
            columns: [
                { name: 'lessonid', type: 'INTEGER', primaryKey: true },
                { name: 'retake', type: 'INTEGER' },
                { name: 'pageid', type: 'INTEGER' },
            ],
        },
    ],
};

export type LessonStepRow = {
    lessonid: number;

    /** Milliseconds, by the site's clock. No two steps of a lesson have the same. */
    timecreated: number;

    /** The number of the attempt, from 0. Negative if the learner has answered anew since the site refused the step. */
    retake: number;
    pageid: number;
    courseid: number;

    /** `TYPE_QUESTION` or `TYPE_STRUCTURE`. */
    type: number;

    /** The fields of the page's form, in JSON. */
    data: string;

    /** How often the question had been answered before. */
    tries: number;

    // What the device makes of it. Of lessons that are only played on the site it makes nothing.
    newpageid: number | null;
    correct: number;
    answerid: number;
    useranswer: string | null;
};

export type LessonFinishedRow = {
    lessonid: number;
    retake: number;
    courseid: number;
    outoftime: number;

    /** Milliseconds. */
    timecreated: number;
};

export type LessonPlaceRow = {
    lessonid: number;
    retake: number;

    /** When the attempt began on this device, in seconds of the site. */
    timestart: number;

    /** 0 for the first page. Nothing after an answer of which only the site knows where it leads. */
    pageid: number | null;

    /** What stands half-written on the pages, by their ids, in JSON. */
    drafts: string | null;
};

export type LessonReviewRow = { lessonid: number; retake: number; pageid: number };
