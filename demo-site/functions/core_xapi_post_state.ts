/*
 * Stores one state under a key built from the request, stamps it with the current time and answers
 * true.
 */
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { bool, text } from '../kit/types';
import { matchStates, stateParameters, states } from '../kit/xapi-states';

export default defineFunction({
    parameters: { ...stateParameters, stateData: text() },
    answer: bool(),
    run(parameters, call) {
        const key = { ...matchStates(call, parameters), stateid: parameters.stateId };
        // The row repeats the fields of its key, since readers of states take stateid from the row
        // itself.
        call.site.rows(states).put(key, { ...key, statedata: parameters.stateData, timemodified: now() });

        return true;
    },
});
