import { DATABASE_RATINGS, databaseEntry, describeEntry, getDatabaseContext, getEntryFor } from '../kit/data';
import { defineFunction } from '../kit/function';
import { describeRatings, ratingInfo } from '../kit/ratings';
import { bool, int, record, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { entryid: int(), returncontents: bool().default(false) },
    answer: {
        entry: record(databaseEntry),
        entryviewcontents: text().optional(),
        ratinginfo: ratingInfo,
        warnings: warnings(),
    },
    run({ entryid }, call) {
        const { database, entry } = getEntryFor(call, entryid);

        return {
            entry: describeEntry(call, database, entry),
            ratinginfo: database.rated
                ? describeRatings(call, DATABASE_RATINGS, [entryid], getDatabaseContext(database))
                : undefined,
            warnings: [],
        };
    },
});
