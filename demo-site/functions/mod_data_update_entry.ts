import { now } from '../kit/clock';
import { findErrors, getOwnEntry, saveValues } from '../kit/data';
import { defineFunction } from '../kit/function';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { entryid: int(), data: list({ fieldid: int(), subfield: text().default(''), value: text() }) },
    answer: {
        updated: bool(),
        generalnotifications: list(text()),
        fieldnotifications: list({ fieldname: text(), notification: text() }),
        warnings: warnings(),
    },
    run({ data, entryid }, call) {
        const { database, entry } = getOwnEntry(call, entryid);
        const fieldnotifications = findErrors(database, data);
        const updated = !fieldnotifications.length;

        if (updated) {
            saveValues(call, database, entry, data);
            entry.modified = now();
        }

        return { updated, generalnotifications: [], fieldnotifications, warnings: [] };
    },
});
