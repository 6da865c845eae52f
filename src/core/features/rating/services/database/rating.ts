/*
 * Describes the table in which ratings wait, as a schema for the database of a site and as the
 * type of its rows. Both have to name the same columns, since rows are stored and read without
 * being converted. The key has the rated thing but not its set, course or scale, so a second
 * rating of the same post meets the row of the first.
 */
import type { SiteSchema } from '@core/services/sites/schemas';

export const RATINGS_TABLE = 'rating_ratings';

/** Ratings that wait to be sent: the newest one of each rated thing. */
export const RATINGS_SITE_SCHEMA: SiteSchema = {
    name: 'CoreRatingOfflineProvider',
    version: 2,
    tables: [
        {
            name: RATINGS_TABLE,
            columns: [
                { name: 'component', type: 'TEXT' },
                { name: 'ratingarea', type: 'TEXT' },
                { name: 'contextlevel', type: 'TEXT' },
                { name: 'instanceid', type: 'INTEGER' },
                { name: 'itemid', type: 'INTEGER' },
                { name: 'itemsetid', type: 'INTEGER' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'scaleid', type: 'INTEGER' },
                { name: 'rating', type: 'INTEGER' },
                { name: 'rateduserid', type: 'INTEGER' },
                { name: 'aggregation', type: 'INTEGER' },
                { name: 'timecreated', type: 'INTEGER' },
            ],
            primaryKeys: ['component', 'ratingarea', 'contextlevel', 'instanceid', 'itemid'],
        },
    ],
};

export type OfflineRatingRow = {
    component: string;
    ratingarea: string;
    contextlevel: string;
    instanceid: number;
    itemid: number;
    /**
     * Groups ratings that are synchronised together, such as those of a discussion.
     */
    itemsetid: number;
    courseid: number;
    scaleid: number;
    /**
     * `UNSET_RATING` if the user has taken the rating back.
     */
    rating: number;
    rateduserid: number;
    aggregation: number;

    /** In milliseconds. Earlier versions of the app haven't noted it. */
    timecreated: number | null;
};
