import { isTeacher } from '../kit/access';
import { getEntryFor } from '../kit/data';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { entryid: int(), approve: bool().default(true) },
    answer: { warnings: warnings() },
    run({ approve, entryid }, call) {
        const { database, entry } = getEntryFor(call, entryid);

        if (!isTeacher(call.site, call.user, database.course)) {
            throw noPermission('Approve entries');
        }
        entry.approved = approve;

        return { warnings: [] };
    },
});
