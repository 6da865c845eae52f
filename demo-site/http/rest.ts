/*
 * Answers calls of web service functions that come with a token. serveRest separates the token,
 * function name and format from the other fields, splitSettings divides those into call settings
 * and arguments, and runFunction does the work. A format other than json ends the request at once
 * with an empty XML reply. Errors become JSON records, except an Interruption, which goes on to
 * the caller.
 */
import type { User } from '../content/people';
import type { CallSettings } from '../kit/call';
import { Interruption } from '../kit/faults';
import { runFunction, toErrorRecord } from '../kit/run';
import type { Exchange } from './exchange';

/** The endpoint for functions called with a token. */
export async function serveRest(exchange: Exchange): Promise<void> {
    const { wstoken, wsfunction, orvelawsrestformat, ...rest } = await exchange.readParameters();

    if (orvelawsrestformat !== 'json') {
        exchange.send('<?xml version="1.0" encoding="UTF-8" ?><RESPONSE/>', 'application/xml');

        return;
    }

    try {
        const user = exchange.site.sessions.findByToken(wstoken as string | undefined);
        const { settings, parameters } = splitSettings(rest, user);

        exchange.sendJson(
            await runFunction(exchange.site, { name: String(wsfunction), parameters, settings, via: 'rest' }, user),
        );
    } catch (error) {
        if (error instanceof Interruption) {
            throw error;
        }
        exchange.sendJson(toErrorRecord(error));
    }
}

const SETTING = 'orvelawssetting';

/** Takes the settings of the call out of its parameters. */
function splitSettings(
    fields: Record<string, unknown>,
    user: User,
): { settings: CallSettings; parameters: Record<string, unknown> } {
    const parameters = { ...fields };
    const take = (name: string): string | undefined => {
        // Reading also removes the field, so that the function never sees it as an argument of its
        // own: orvelawssettingfilter=1 turns into filter true.
        const value = parameters[SETTING + name];
        delete parameters[SETTING + name];

        return value as string | undefined;
    };

    return {
        settings: {
            lang: take('lang') ?? user.lang,
            filter: readFlag(take('filter'), false),
            fileurl: readFlag(take('fileurl'), true),
        },
        parameters,
    };
}

export function readFlag(value: string | undefined, fallback: boolean): boolean {
    // The fallback counts for an absent value alone: fileurl=0 gives false although its fallback
    // is true.
    return value === undefined ? fallback : value === 'true' || value === '1';
}
