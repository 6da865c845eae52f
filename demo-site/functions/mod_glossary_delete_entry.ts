/*
 * Deletes a glossary entry if the user may change it. The entry is looked up together with its
 * glossary, because the right to change it depends on both.
 */
import { glossaryEntries } from '../content/activities/glossary';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { canChangeEntry, getEntryFor } from '../kit/glossary';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { entryid: int() },
    answer: { result: bool(), warnings: warnings() },
    run({ entryid }, call) {
        const { entry, glossary } = getEntryFor(call, entryid);

        // Has to come before the removal, which goes by id alone and does not look at the user.
        if (!canChangeEntry(call, glossary, entry)) {
            throw noPermission('Delete entries');
        }
        call.site.rows(glossaryEntries).remove({ id: entryid });

        return { result: true, warnings: [] };
    },
});
