/*
 * Answers true once getPlanFor has returned for the caller and plan; nothing is stored about the
 * view.
 */
import { getPlanFor } from '../kit/competency-records';
import { defineFunction } from '../kit/function';
import { bool, int } from '../kit/types';

export default defineFunction({
    parameters: { competencyid: int(), userid: int(), planid: int() },
    answer: bool(),
    run({ planid }, call) {
        getPlanFor(call, planid);

        return true;
    },
});
