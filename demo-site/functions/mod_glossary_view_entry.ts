/*
 * Confirms a view of an entry once getEntryFor has returned; the entry itself isn't used.
 */
import { defineFunction } from '../kit/function';
import { getEntryFor } from '../kit/glossary';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { id: int() },
    answer: { status: bool(), warnings: warnings() },
    run({ id }, call) {
        getEntryFor(call, id);

        return { status: true, warnings: [] };
    },
});
