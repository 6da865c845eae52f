/*
 * Turns the lookup of a competency row into a boolean; no view is recorded.
 */
import { competencies } from '../content/competencies';
import { defineFunction } from '../kit/function';
import { bool, int } from '../kit/types';

export default defineFunction({
    parameters: { id: int() },
    answer: bool(),
    run: ({ id }, { site }) => !!site.rows(competencies).get(id),
});
