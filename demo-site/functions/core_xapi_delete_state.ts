/*
 * Removes the stored states that match the request and answers true without telling whether there
 * were any.
 */
import { defineFunction } from '../kit/function';
import { bool } from '../kit/types';
import { matchStates, stateParameters, states } from '../kit/xapi-states';

export default defineFunction({
    parameters: stateParameters,
    answer: bool(),
    run(parameters, call) {
        call.site.rows(states).remove(matchStates(call, parameters));

        return true;
    },
});
