/*
 * Narrows the stored state rows to those matching the request and answers with their stateid
 * values.
 */
import { defineFunction } from '../kit/function';
import { list, text } from '../kit/types';
import { matchStates, stateParameters, states } from '../kit/xapi-states';

const { component, activityId, agent, registration } = stateParameters;

/** The ids of those that have changed since a time. */
export default defineFunction({
    parameters: { component, activityId, agent, registration, since: text(/\d+/).optional() },
    answer: list(text()),
    // The bound is strict: with since '100' a row modified at 100 is left out and one at 101
    // stays.
    run: (parameters, call) =>
        call.site
            .rows(states)
            .where(matchStates(call, parameters))
            .filter(({ timemodified }) => timemodified > Number(parameters.since ?? 0))
            .map(({ stateid }) => stateid),
});
