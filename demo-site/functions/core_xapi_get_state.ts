/*
 * Answers with the data of the first stored state that matches the request, or null if none does.
 */
import { defineFunction } from '../kit/function';
import { text } from '../kit/types';
import { matchStates, stateParameters, states } from '../kit/xapi-states';

export default defineFunction({
    parameters: stateParameters,
    answer: text().nullable(),
    run: (parameters, call) => call.site.rows(states).first(matchStates(call, parameters))?.statedata ?? null,
});
