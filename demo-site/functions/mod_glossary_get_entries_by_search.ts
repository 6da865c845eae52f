/*
 * Finds the entries that contain every word of the query and lists them by concept.
 */
import { byConcept, defineEntriesFunction } from '../kit/glossary';
import { bool, oneOf, text } from '../kit/types';

export default defineEntriesFunction(
    {
        query: text(),
        fullsearch: bool().default(true),
        order: oneOf('CONCEPT', 'CREATION', 'UPDATE').default('CONCEPT'),
        sort: oneOf('ASC', 'DESC').default('ASC'),
    },
    (entries, { query, fullsearch }) => {
        // Outer spaces make split return empty strings, which are dropped here. A blank query
        // leaves no words and so matches every entry.
        const words = query.toLowerCase().split(/\s+/).filter(Boolean);

        return entries
            .filter(({ aliases = [], concept, definition }) => {
                const place = [concept, ...aliases, fullsearch ? definition : ''].join(' ').toLowerCase();

                return words.every(word => place.includes(word));
            })
            .sort(byConcept);
    },
);
