/*
 * Turns the parameters that name a state into the fields to search stored states with, once the
 * agent has passed requireOwnAgent.
 */
import { xapiStates } from '../content/activities/h5pactivity';
import type { Call } from './call';
import { getActivityOfIri, requireOwnAgent, type Statement } from './h5p';
import { text } from './types';

/** By these, a state is known. */
export const stateParameters = {
    component: text(/mod_h5pactivity/),
    activityId: text(),
    agent: text(),
    stateId: text(),
    registration: text().optional(),
};

export interface StateParameters {
    component: string;
    activityId: string;
    agent: string;
    stateId?: string;
}

/** Members of the caller's own states, by which they are found. */
export function matchStates(call: Call, { component, activityId, agent, stateId }: StateParameters) {
    requireOwnAgent(call, JSON.parse(agent) as Statement['actor']);

    // Without a stateId the key is left out, not set to undefined, so the fields name the user,
    // component and activity but no single state.
    return {
        component,
        context: getActivityOfIri(call, activityId).id,
        user: call.user.id,
        ...(stateId !== undefined && { stateid: stateId }),
    };
}

export const states = xapiStates;
