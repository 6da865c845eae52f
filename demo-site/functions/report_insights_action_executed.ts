/*
 * Takes a report about predictions and stores nothing: it only refuses ids that aren't in a fixed
 * list.
 */
import { missingRecord } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

/** The predictions that the site has made. */
const PREDICTIONS = [1, 2, 3];

export default defineFunction({
    parameters: { actionname: text(), ids: list(int()) },
    answer: { warnings: warnings() },
    run({ ids }) {
        // One unknown id refuses the whole list, so [1, 9] throws, while an empty list passes.
        if (ids.some(id => !PREDICTIONS.includes(id))) {
            throw missingRecord('analytics_predictions');
        }

        return { warnings: [] };
    },
});
