/*
 * Lists by concept the entries that start with the given letters in either case; ALL keeps
 * everything.
 */
import { byConcept, defineEntriesFunction } from '../kit/glossary';
import { text } from '../kit/types';

export default defineEntriesFunction({ letter: text() }, (entries, { letter }) =>
    entries
        .filter(({ concept }) => letter === 'ALL' || concept.toUpperCase().startsWith(letter.toUpperCase()))
        .sort(byConcept),
);
