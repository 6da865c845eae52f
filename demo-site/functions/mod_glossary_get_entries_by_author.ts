/*
 * Lists glossary entries grouped by author, ordered by last name and then by concept.
 */
import { byConcept, defineEntriesFunction } from '../kit/glossary';
import { oneOf, text } from '../kit/types';

export default defineEntriesFunction(
    {
        letter: text(),
        field: oneOf('LASTNAME', 'FIRSTNAME').default('LASTNAME'),
        sort: oneOf('ASC', 'DESC').default('ASC'),
    },
    (entries, _values, { site }) => {
        // The id keeps authors with the same last name apart: "Smith 3" and "Smith 8" do not get
        // their entries mixed.
        const getName = (id: number): string => `${site.users.get(id).lastname} ${id}`;

        return entries.sort(
            (first, second) => getName(first.user).localeCompare(getName(second.user)) || byConcept(first, second),
        );
    },
);
