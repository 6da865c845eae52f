/*
 * Takes a call from its name and raw parameters to a checked answer, or to an error record. The
 * call is logged first and then run under the faults set for the site. Running it means finding
 * the definition, checking the account, reading the parameters, calling the function and comparing
 * its answer with the declaration. Failures travel as exceptions, which toErrorRecord turns into
 * what can be sent.
 */
import { BATCH_FUNCTION } from '../../src/core/site-protocol/batch';
import type { User } from '../content/people';
import type { LoggedCall, Site } from '../site';
import { Call, GuestCall, type CallSettings } from './call';
import { missingRecord, refusal, SiteError } from './errors';
import { withFaults } from './faults';
import { isType, readFields, record } from './types';

/** Calls kept for tests to look at. */
const LOG_SIZE = 2000;

/** Parameters that must not be seen, not even in a test's log. */
const SECRETS = ['password', 'privatetoken', 'wstoken', 'token'];

export interface Request {
    name: string;
    parameters: Record<string, unknown>;
    settings: CallSettings;
    via: LoggedCall['via'];
}

/** Runs a function the way a site does: looks at the parameters, at the caller, and at its own answer. */
export async function runFunction(site: Site, request: Request, user?: User): Promise<unknown> {
    // Logging comes before everything that can refuse, so the log holds failed calls too.
    log(site, request);

    return withFaults(site.faults, request.name, fault =>
        // A batch only carries the answers of others.
        run(site, request, user, fault?.bare && request.name !== BATCH_FUNCTION),
    );
}

async function run(site: Site, { name, parameters, settings }: Request, user?: User, isBare = false): Promise<unknown> {
    // A function that the site is set to lack fails exactly like one that doesn't exist.
    const definition = site.settings.missingFunctions.includes(name) ? undefined : site.functions.get(name);

    if (!definition) {
        throw missingRecord('external_functions');
    }
    if (!definition.isPublic) {
        checkAccount(user, name);
    }

    // Parameters that the site is set to lack are taken out of the declaration before the values
    // are read against it.
    const known = Object.entries(definition.parameters).filter(
        ([parameter]) => !site.settings.missingParameters.includes(`${name}.${parameter}`),
    );
    const values = readFields(Object.fromEntries(known), parameters);
    // Only public functions can get here without a user, since checkAccount has thrown for the
    // others. The cast below lets both kinds of call go to the same run method.
    const call = user ? new Call(site, settings, user) : new GuestCall(site, settings);
    const answer = await definition.run(values, call as Call);

    // A declaration of null means that there is no answer: whatever run returned is dropped
    // unchecked.
    if (definition.answer === null) {
        return null;
    }

    const type = isType(definition.answer) ? definition.answer : record(definition.answer);
    const problem = type.check(answer, name);

    if (problem) {
        // The demo site's own mistake, not the app's.
        console.error(`Answer doesn't fit its declaration: ${problem}`);
        throw new SiteError(
            'invalid_response_exception',
            'invalidresponse',
            'Invalid response value detected',
            problem,
        );
    }

    return isBare ? type.strip(answer) : answer;
}

/** Refuses accounts that have to do something on the site first. */
function checkAccount(user: User | undefined, name: string): void {
    if (!user) {
        throw refusal('servicerequireslogin', 'The web service is not available. You must be signed in.');
    }
    if (user.suspended) {
        throw refusal('wsaccessusersuspended', 'Refused web service access for suspended username');
    }
    // These two pass before the checks below, because agreeing to the policy would otherwise be
    // refused for not having agreed. Suspended accounts have been turned away already.
    if (name === 'core_webservice_get_site_info' || name === 'core_user_agree_site_policy') {
        return;
    }
    if (user.forcePasswordChange) {
        throw refusal('forcepasswordchangenotice', 'You must change your password to proceed.');
    }
    if (!user.policyagreed) {
        throw refusal('sitepolicynotagreed', 'You have not yet agreed to the site policy.');
    }
}

/**
 * Masks the values in a copy, so the function itself still gets the real ones.
 */
function log(site: Site, { name, parameters, via }: Request): void {
    site.calls.push({
        name,
        parameters: Object.fromEntries(
            Object.entries(parameters).map(([key, value]) => [key, SECRETS.includes(key) ? '…' : value]),
        ),
        via,
        time: Date.now(),
    });
    // Drops the oldest entries: with 2001 calls, one goes. Below the limit the count is negative,
    // which splice treats as 0.
    site.calls.splice(0, site.calls.length - LOG_SIZE);
}

export function toErrorRecord(error: unknown): Record<string, string> {
    if (error instanceof SiteError) {
        return error.toRecord();
    }

    // Errors that aren't meant for the caller are printed here, since the record carries just
    // their message and no stack.
    console.error(error);

    return new SiteError('coding_exception', 'codingerror', `Coding error: ${(error as Error).message}`).toRecord();
}
