import { GLOSSARY_ALL_CATEGORIES } from '../../src/core/site-protocol/glossary';
import { byConcept, defineEntriesFunction } from '../kit/glossary';
import { int } from '../kit/types';

/** An entry stands once in each of its categories. */
export default defineEntriesFunction({ categoryid: int() }, (entries, { categoryid }) =>
    entries
        .sort(byConcept)
        .flatMap(entry => (entry.categories ?? []).map(category => ({ ...entry, category })))
        .filter(({ category }) => categoryid === GLOSSARY_ALL_CATEGORIES || category === categoryid)
        .sort((first, second) => first.category - second.category),
);
