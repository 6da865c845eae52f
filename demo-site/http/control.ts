/*
 * Changes the state of the running site on request, from a page of buttons or from a script. A
 * request is matched by its method and path together. Cases that only read answer and return at
 * once, while those that change something break out to a shared ending. KINDS feeds both the
 * choices on the page and the faults that they switch on.
 */
import { publishChanges } from '../content/changes';
import type { Fault } from '../kit/faults';
import type { Exchange } from './exchange';
import { escapeHtml } from '../kit/html';
import { renderPage } from './layout';

/**
 * Switches for trying things by hand and for tests that drive a browser:
 *
 *     GET    /demo            a page with the switches
 *     POST   /demo/faults     { "name": "core_course_get_contents", "delay": 500, "times": 1 }
 *     DELETE /demo/faults     all faults off
 *     POST   /demo/reset      the state of the start
 *     POST   /demo/expire     every token is worthless from now on
 *     POST   /demo/changes    the teacher changes some things in the courses
 *     GET    /demo/calls      what the app has called, newest last
 */
export async function serveControl(exchange: Exchange): Promise<void> {
    const { site, method, url } = exchange;
    // 'POST /demo/reset' becomes 'POST /reset'; 'GET /demo' leaves an empty path, which has to
    // become '/' to match the first case.
    const action = `${method} ${url.pathname.replace('/demo', '') || '/'}`;

    switch (action) {
        case 'GET /':
            return showSwitches(exchange);
        case 'GET /calls':
            return exchange.sendJson(site.calls);
        case 'GET /faults':
            return exchange.sendJson(site.faults.list());
        case 'POST /faults': {
            // The name is split off as it is the key that the fault is kept under; the remaining
            // fields are the fault.
            const { name, ...fault } = await readFault(exchange);
            site.faults.set(name, fault);
            break;
        }
        // Two names for one action, as an HTML form can't send DELETE: the button on the page
        // posts to `nofaults`.
        case 'DELETE /faults':
        case 'POST /nofaults':
            site.faults.clear();
            break;
        case 'POST /reset':
            site.reset();
            break;
        case 'POST /expire':
            site.sessions.expireTokens();
            break;
        case 'POST /changes':
            publishChanges(site);
            break;
        // Returns instead of breaking, so that an unknown action doesn't reach the success below.
        default:
            return exchange.sendJson({ error: `Unknown: ${action}` }, 404);
    }

    // Reached only after a change. The redirect leads a browser back to the page, which then shows
    // the new state, and reloading it doesn't send the form again.
    if (isForm(exchange)) {
        exchange.redirect(`${site.url}/demo`);
    } else {
        exchange.sendJson({ ok: true });
    }
}

/**
 * Looks only at the start of the header, as a charset may follow the type. A request without the
 * header counts as a script's.
 */
const isForm = ({ request }: Exchange): boolean =>
    !!request.headers['content-type']?.startsWith('application/x-www-form-urlencoded');

/**
 * A script describes the fault itself as JSON, while the form can only pick one of KINDS.
 */
async function readFault(exchange: Exchange): Promise<Fault & { name: string }> {
    if (!isForm(exchange)) {
        return JSON.parse(String(await exchange.readBody())) as Fault & { name: string };
    }

    const { name, kind } = (await exchange.readParameters()) as Record<string, string>;

    // No name means all functions. An unknown kind adds no fields, since spreading undefined gives
    // nothing. A form with only the kind 'slow' gives { name: '*', delay: 3000 }.
    return { name: name || '*', ...KINDS[kind]?.fault };
}

/**
 * The keys are what the form sends as `kind`, so a new entry appears on the page and works without
 * further code.
 */
const KINDS: Record<string, { label: string; fault: Fault }> = {
    slow: { label: 'Answers after 3 seconds', fault: { delay: 3000 } },
    unavailable: { label: 'HTTP 503: no answer for a while', fault: { status: 503 } },
    lost: { label: 'Connection lost before the work is done', fault: { cut: 'before' } },
    halfway: { label: 'Connection lost after the work is done', fault: { cut: 'after' } },
    maintenance: {
        label: 'Maintenance',
        fault: {
            errorcode: 'sitemaintenance',
            message: 'The site is undergoing maintenance and is currently not available',
        },
    },
    bare: { label: 'Leaves out all that may be missing', fault: { bare: true } },
    empty: { label: 'Answers with an empty list', fault: { empty: true } },
    expired: { label: 'Expired token', fault: { errorcode: 'invalidtoken', message: 'Invalid token - token expired' } },
};

function showSwitches(exchange: Exchange): void {
    const { site } = exchange;
    // Each button is a form of its own because a link would send GET, which serveControl doesn't
    // accept for a change.
    const button = (action: string, label: string): string =>
        `<form method="post" action="${site.url}/demo/${action}"><button>${label}</button></form>`;
    // Names and faults come from requests and may hold any characters, so they are escaped to show
    // up as text and not as markup.
    const faults = Object.entries(site.faults.list()).map(
        ([name, fault]) =>
            `<tr><td>${escapeHtml(name)}</td><td><code>${escapeHtml(JSON.stringify(fault))}</code></td></tr>`,
    );
    // Spreading the keys makes a new array, so sorting it leaves the order of the functions
    // themselves alone.
    const names = [...site.functions.keys()].sort().map(name => `<option>${name}</option>`);
    const kinds = Object.entries(KINDS).map(([name, { label }]) => `<option value="${name}">${label}</option>`);

    exchange.sendHtml(
        renderPage(
            site,
            undefined,
            'Try things out',
            `<section><h2>Faults</h2>
                <table>${faults.join('') || '<tr><td>None: everything works.</td></tr>'}</table>
                <form method="post" action="${site.url}/demo/faults">
                    <label>Function <select name="name"><option value="*">All functions</option>${names.join('')}</select></label>
                    <label>What happens <select name="kind">${kinds.join('')}</select></label>
                    <button>Switch on</button>
                </form>
                ${button('nofaults', 'All faults off')}
            </section>
            <section><h2>Courses</h2>${button('changes', 'Let the teacher change some things')}</section>
            <section><h2>Accounts</h2>${button('expire', 'Sign everybody out of the app')}</section>
            <section><h2>Start again</h2>${button('reset', 'Forget everything that was done')}</section>`,
        ),
    );
}
