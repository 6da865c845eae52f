import { databaseEntries } from '../content/activities/data';
import { isTeacher } from '../kit/access';
import { now } from '../kit/clock';
import { findErrors, getDatabaseFor, isOpen, saveValues } from '../kit/data';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        databaseid: int(),
        groupid: int().default(0),
        data: list({ fieldid: int(), subfield: text().default(''), value: text() }),
    },
    answer: {
        newentryid: int(),
        generalnotifications: list(text()),
        fieldnotifications: list({ fieldname: text(), notification: text() }),
        warnings: warnings(),
    },
    run({ data, databaseid, groupid }, call) {
        const { site, user } = call;
        const database = getDatabaseFor(call, databaseid);
        const teaches = isTeacher(site, user, database.course);
        const fieldnotifications = findErrors(database, data);

        if (!teaches && !isOpen(database)) {
            throw noPermission('Add entries');
        }
        if (fieldnotifications.length) {
            return { newentryid: 0, generalnotifications: [], fieldnotifications, warnings: [] };
        }

        const entry = site.rows(databaseEntries).add({
            database: databaseid,
            user: user.id,
            group: groupid,
            created: now(),
            modified: now(),
            approved: !database.approval || teaches,
            values: {},
        });
        saveValues(call, database, entry, data);

        return { newentryid: entry.id, generalnotifications: [], fieldnotifications, warnings: [] };
    },
});
