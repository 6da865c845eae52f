/*
 * Lists glossary entries by creation or change time, newest change first by default.
 */
import { defineEntriesFunction } from '../kit/glossary';
import { oneOf } from '../kit/types';

export default defineEntriesFunction(
    { order: oneOf('CREATION', 'UPDATE').default('UPDATE'), sort: oneOf('ASC', 'DESC').default('DESC') },
    (entries, { order, sort }) => {
        const field = order === 'CREATION' ? 'created' : 'modified';
        // Equal times fall back to the id, which keeps the order fixed in both directions.
        const sorted = entries.sort((first, second) => first[field] - second[field] || first.id - second.id);

        return sort === 'DESC' ? sorted.reverse() : sorted;
    },
);
