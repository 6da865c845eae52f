/*
 * Answers a list of calls that comes as JSON in the body or, with GET, in `args`. They run in
 * order, for the user of the browser session or for nobody. The first failure ends the run, so
 * there may be fewer answers than calls.
 */
import { refusal } from '../kit/errors';
import { Interruption } from '../kit/faults';
import { runFunction, toErrorRecord } from '../kit/run';
import type { Exchange } from './exchange';

interface AjaxItem {
    index: number;
    methodname: string;
    args: Record<string, unknown>;
}

/** The endpoint of the site's own pages. The app uses it before anybody has signed in. */
export async function serveAjax(exchange: Exchange, mayUseSession: boolean): Promise<void> {
    const { site, url } = exchange;
    const items = readItems(
        exchange.method === 'GET' ? url.searchParams.get('args') : String(await exchange.readBody()),
    );

    if (!items) {
        exchange.sendJson({ error: 'Invalid JSON in request', errorcode: 'invalidjson' });

        return;
    }

    // Where the session may not be used, the cookie isn't looked at, and somebody who is signed in
    // counts as nobody too.
    const user = mayUseSession ? site.sessions.findByBrowserSession(exchange.cookies.session) : undefined;
    const settings = { lang: url.searchParams.get('lang') ?? 'en', filter: true, fileurl: true };
    const answers: object[] = [];

    for (const { methodname, args } of items) {
        try {
            // Refuses only functions that are known and not public; an unknown name gives
            // undefined here and is left to runFunction.
            if (!user && site.functions.get(methodname)?.isPublic === false) {
                throw refusal(
                    'servicerequireslogin',
                    'Web service is not available (the session has been logged out).',
                );
            }

            const data = await runFunction(site, { name: methodname, parameters: args, settings, via: 'ajax' }, user);
            answers.push({ error: false, data });
        } catch (error) {
            // Thrown on, so that the answers so far aren't sent and the caller of serveAjax has to
            // deal with it.
            if (error instanceof Interruption) {
                throw error;
            }
            answers.push({ error: true, exception: { ...toErrorRecord(error), link: site.url, moreinfourl: '' } });
            break;
        }
    }

    exchange.sendJson(answers);
}

/**
 * Gives undefined for broken JSON, for a missing `args`, for an empty list and for a value that
 * isn't a list, so that the caller has one case to refuse.
 */
function readItems(json: string | null): AjaxItem[] | undefined {
    try {
        const items = JSON.parse(json ?? '') as AjaxItem[];

        return Array.isArray(items) && items.length ? items : undefined;
    } catch {
        return undefined;
    }
}
