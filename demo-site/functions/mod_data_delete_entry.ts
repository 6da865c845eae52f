import { databaseEntries } from '../content/activities/data';
import { getOwnEntry } from '../kit/data';
import { defineFunction } from '../kit/function';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { entryid: int() },
    answer: { warnings: warnings() },
    run({ entryid }, call) {
        getOwnEntry(call, entryid);
        call.site.rows(databaseEntries).remove({ id: entryid });

        return { warnings: [] };
    },
});
