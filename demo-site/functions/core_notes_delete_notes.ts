/*
 * Deletes notes by id and answers with a warning for each id that has no row. An id listed twice
 * is therefore removed first and warned about second.
 */
import { notes } from '../content/notes';
import { requireCapability } from '../kit/access';
import { defineFunction } from '../kit/function';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { notes: list(int()) },
    answer: warnings(),
    run(parameters, { site, user }) {
        const rows = site.rows(notes);

        return parameters.notes.flatMap(id => {
            const note = rows.find(id);
            if (!note) {
                return [{ item: 'note', itemid: id, warningcode: 'badid', message: 'Note does not exist' }];
            }

            // The note must be loaded before this check, because its course decides where the
            // right is needed.
            requireCapability(site, user, 'notes:manage', note.course);
            rows.remove({ id });

            return [];
        });
    },
});
