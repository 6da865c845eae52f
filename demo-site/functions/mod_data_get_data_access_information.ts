import { isTeacher } from '../kit/access';
import { countMissingEntries, getDatabaseFor, isOpen } from '../kit/data';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { databaseid: int(), groupid: int().default(0) },
    answer: {
        groupid: int(),
        canaddentry: bool(),
        canmanageentries: bool(),
        canapprove: bool(),
        timeavailable: bool(),
        inreadonlyperiod: bool(),
        numentries: int(),
        entrieslefttoadd: int(),
        entrieslefttoview: int(),
        warnings: warnings(),
    },
    run({ databaseid, groupid }, call) {
        const database = getDatabaseFor(call, databaseid);
        const teaches = isTeacher(call.site, call.user, database.course);
        const timeavailable = teaches || isOpen(database);

        return {
            groupid,
            canaddentry: timeavailable,
            canmanageentries: teaches,
            canapprove: teaches,
            timeavailable,
            entrieslefttoview: countMissingEntries(call, database),
            ...{ inreadonlyperiod: false, numentries: 0, entrieslefttoadd: 0, warnings: [] },
        };
    },
});
