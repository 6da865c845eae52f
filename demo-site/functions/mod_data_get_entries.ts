import { databaseEntry, describeEntry, getDatabaseFor, getVisibleEntries, sortEntries } from '../kit/data';
import { defineFunction } from '../kit/function';
import { bool, int, list, oneOf, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        databaseid: int(),
        groupid: int().default(0),
        returncontents: bool().default(false),
        sort: int().default(0),
        order: oneOf('ASC', 'DESC').default('ASC'),
        page: int().default(0),
        perpage: int().default(0),
    },
    answer: {
        entries: list(databaseEntry),
        totalcount: int(),
        listviewcontents: text().optional(),
        warnings: warnings(),
    },
    run({ databaseid, groupid, order, page, perpage, sort }, call) {
        const database = getDatabaseFor(call, databaseid);
        const entries = sortEntries(call, getVisibleEntries(call, database, groupid), sort, order);

        return {
            entries: entries
                .slice(page * perpage, perpage ? (page + 1) * perpage : undefined)
                .map(entry => describeEntry(call, database, entry)),
            totalcount: entries.length,
            warnings: [],
        };
    },
});
