import type { SiteSchema } from '@core/services/sites/schemas';

export const FEEDBACK_TABLE_NAME = 'addon_mod_feedback_answers';
export const DRAFTS_TABLE = 'addon_mod_feedback_drafts';

const columns = [
    { name: 'feedbackid', type: 'INTEGER' as const },
    { name: 'page', type: 'INTEGER' as const },
    { name: 'courseid', type: 'INTEGER' as const },
    { name: 'responses', type: 'TEXT' as const },
    { name: 'timemodified', type: 'INTEGER' as const },
    { name: 'seen', type: 'TEXT' as const },
    { name: 'islast', type: 'INTEGER' as const },
];

/** Pages that wait to be sent, and half-filled ones. */
export const OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'AddonModFeedbackOfflineProvider',
    version: 3,
    tables: [FEEDBACK_TABLE_NAME, DRAFTS_TABLE].map(name => ({ name, columns, primaryKeys: ['feedbackid', 'page'] })),
};

export type FeedbackPageRow = {
    feedbackid: number;

    /** Begins at 0. */
    page: number;
    courseid: number;

    /** `FeedbackPageResponses` in JSON. */
    responses: string;

    /** Seconds since 1970, by the site's clock. */
    timemodified: number;

    /**
     * The answers that the site had when the user began with the page: a list of `FeedbackValue` in JSON. Null in rows of earlier
     * versions of the app.
     */
    seen?: string | null;

    /** 1 if the user has finished the form with this page. */
    islast?: number | null;
};
