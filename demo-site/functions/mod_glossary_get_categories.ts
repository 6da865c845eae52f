/*
 * Answers with one page of a glossary's categories and their total number. Categories are stored
 * as plain names, so their ids are made from their positions.
 */
import { defineFunction } from '../kit/function';
import { getGlossaryFor } from '../kit/glossary';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { id: int(), from: int().default(0), limit: int().default(20) },
    answer: {
        count: int(),
        categories: list({ id: int(), glossaryid: int(), name: text(), usedynalink: bool() }),
        warnings: warnings(),
    },
    run({ id, from, limit }, call) {
        const { categories = [] } = getGlossaryFor(call, id);

        // Ids are given before the list is cut, so they stay the same on every page. With 45
        // categories, from 20 and limit 20 give ids 21 to 40 and a count of 45.
        return {
            count: categories.length,
            categories: categories
                .map((name, index) => ({ id: index + 1, glossaryid: id, name: call.html(name), usedynalink: false }))
                .slice(from, from + limit),
            warnings: [],
        };
    },
});
