/*
 * Runs demo sites as local HTTP servers, for tests through startSite or by hand through main. Each
 * request becomes an Exchange, gets its cross-origin headers and goes through route to the control
 * pages, a script's handler or an ordinary page. Handlers answer through the exchange, and what
 * they throw comes back to handle, which plays out an Interruption as the fault it carries and
 * turns anything else into a 500. Every request to a server works on the same Site object that
 * startSite returns, so a test can change or read its state directly between requests.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { BATCH_FUNCTION } from '../src/core/site-protocol/batch';
import { multilang } from './content/courses';
import { STUDENT_ID, TEACHER_ID } from './content/people';
import { serveAjax } from './http/ajax';
import { serveControl } from './http/control';
import { Exchange } from './http/exchange';
import { serveFileToBrowser, serveFileWithKey, serveFileWithToken } from './http/files';
import { serveH5PPlayer } from './http/h5p';
import { serveAutologin, serveChangePassword, serveLaunch, serveLogin, serveLogout } from './http/login';
import { servePage } from './http/pages';
import { serveRest } from './http/rest';
import { servePluginStyles, serveThemeImage, serveThemeStyles } from './http/theme';
import { serveToken } from './http/token';
import { serveTool, serveToolLaunch } from './http/tool';
import { serveUpload } from './http/upload';
import { Interruption } from './kit/faults';
import { loadFunctions, Site, type SiteSettings } from './site';

/** The two sites: a new one, and an old one that lacks what came later. */
export const SITES = {
    college: {
        name: 'Riverside College',
        fullname: multilang('Riverside College', 'Kolleg am Fluss'),
        catalogue: 'college',
        release: '4.3 (Build: 20231009)',
        version: '2024000000',
        missingFunctions: [],
        missingParameters: [],
    },
    school: {
        name: 'Harbour Music School',
        fullname: 'Harbour <em>Music</em> School',
        catalogue: 'school',
        release: '3.11 (Build: 20210517)',
        version: '2021051700',
        missingFunctions: [
            BATCH_FUNCTION,
            'core_badges_get_user_badge_by_hash',
            'core_message_get_unread_notification_count',
            'core_reportbuilder_list_reports',
            'core_reportbuilder_retrieve_report',
            'core_reportbuilder_view_report',
            'gradereport_user_get_access_information',
        ],
        missingParameters: ['core_block_get_dashboard_blocks.mypage'],
        hasOldFiles: true,
        hasOldQuestions: true,
        theme: 'harbour.css',
    },
} satisfies Record<string, SiteSettings>;

type Handler = (exchange: Exchange, path: string) => void | Promise<void>;

/**
 * Keys must equal the path up to and including `.php`. A script that is not listed here falls
 * through to servePage.
 */
const SCRIPTS: Record<string, Handler> = {
    '/webservice/rest/server.php': serveRest,
    '/webservice/upload.php': serveUpload,
    '/webservice/pluginfile.php': serveFileWithToken,
    '/tokenpluginfile.php': serveFileWithKey,
    '/pluginfile.php': serveFileToBrowser,
    '/draftfile.php': serveFileToBrowser,
    '/theme/image.php': serveThemeImage,
    '/theme/styles.php': serveThemeStyles,
    '/local/app/styles.php': servePluginStyles,
    '/lib/ajax/service.php': exchange => serveAjax(exchange, true),
    '/lib/ajax/service-nologin.php': exchange => serveAjax(exchange, false),
    '/login/token.php': serveToken,
    '/login/index.php': serveLogin,
    '/login/logout.php': serveLogout,
    '/login/change_password.php': serveChangePassword,
    '/h5p/embed.php': serveH5PPlayer,
    '/mod/lti/launch.php': serveToolLaunch,
    '/tool/index.php': serveTool,
    '/admin/tool/mobile/launch.php': serveLaunch,
    '/admin/tool/mobile/autologin.php': serveAutologin,
};

export interface RunningSite extends Site {
    stop(): Promise<void>;
}

/** Starts a demo site. Port 0 takes a free one; `url` tells which. */
export async function startSite(settings: SiteSettings = SITES.college, port = 0): Promise<RunningSite> {
    const site = new Site(settings, await loadFunctions());
    const server = createServer((request, response) => void handle(site, request, response));

    // A port that is already taken makes startSite reject, because the error event is tied to the
    // promise before listening begins.
    await new Promise<void>((done, fail) => server.once('error', fail).listen(port, '127.0.0.1', done));
    // With port 0 the number exists only once the server listens, so the address cannot be filled
    // in earlier.
    site.url = `http://localhost:${(server.address() as AddressInfo).port}`;

    // Adds stop to the site itself. A spread copy would lose the getters and methods of the class,
    // and requests would go on using a different object from the caller's.
    return Object.assign(site, { stop: () => stop(server) });
}

function stop(server: Server): Promise<void> {
    // Without this, close would wait for connections that clients still hold open, and stop could
    // hang.
    server.closeAllConnections();

    return new Promise(done => server.close(() => done()));
}

/**
 * Nothing awaits this promise, so errors from route have to be answered here.
 */
async function handle(site: Site, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const exchange = new Exchange(site, request, response);

    // The app runs on another origin.
    response.setHeader('Access-Control-Allow-Origin', '*');
    // A browser hides these headers from scripts of another origin unless they are named. They are
    // set before routing, so that error answers carry them too.
    response.setHeader(
        'Access-Control-Expose-Headers',
        'Accept-Ranges, Content-Length, Content-Range, Date, Retry-After',
    );

    // Preflight requests end here and never reach a handler. The headers that the browser asks for
    // are granted as asked, and the answer may be kept for ten minutes.
    if (request.method === 'OPTIONS') {
        response.writeHead(204, {
            'Access-Control-Allow-Methods': 'GET, HEAD, POST, DELETE, OPTIONS',
            'Access-Control-Allow-Headers': request.headers['access-control-request-headers'] ?? '*',
            'Access-Control-Max-Age': '600',
        });
        response.end();

        return;
    }

    try {
        await route(exchange);
    } catch (error) {
        if (error instanceof Interruption) {
            interrupt(exchange, error);
        } else {
            console.error(error);
            exchange.sendHtml('<h1>Internal Server Error</h1>', 500);
        }
    }
}

async function route(exchange: Exchange): Promise<void> {
    const { pathname } = exchange.url;

    // The slash matters: `/demo/x` belongs to the control pages, while `/demos` goes on to the
    // checks below.
    if (pathname === '/demo' || pathname.startsWith('/demo/')) {
        return serveControl(exchange);
    }

    if (pathname === '/favicon.ico') {
        exchange.response.writeHead(204).end();

        return;
    }

    // What follows the script's name is the path of a file.
    const [, script, path = ''] = /^(.*?\.php)(?:\/(.*))?$/.exec(pathname) ?? [];

    // The pattern stops at the first `.php` that ends the path or has a slash after it:
    // `/pluginfile.php/5/a.php` gives the script `/pluginfile.php` and the path `5/a.php`, without
    // a leading slash. When nothing matches, script is undefined, which is no key of SCRIPTS.
    return script in SCRIPTS ? SCRIPTS[script](exchange, path) : servePage(exchange);
}

function interrupt(exchange: Exchange, { fault }: Interruption): void {
    // A fault without a status sends no error page: the connection is cut, and `within` is passed
    // on as true.
    if (!fault.status) {
        return exchange.cut(fault.cut === 'within');
    }

    // Headers have to be set before the page is sent, as Node refuses them once the head is out.
    for (const [name, value] of Object.entries(fault.headers ?? {})) {
        exchange.response.setHeader(name, value);
    }

    exchange.sendHtml(`<h1>${fault.status}</h1><p>${fault.message ?? 'Switched on for a try.'}</p>`, fault.status);
}

async function main(): Promise<void> {
    const { values } = parseArgs({ options: { port: { type: 'string', default: '8101' } } });
    const port = Number(values.port);
    // The spread switches plug-ins on for this run only; SITES.college stays without them for
    // others who pass it to startSite. By default the two sites take ports 8101 and 8102.
    const college = await startSite({ ...SITES.college, hasPlugins: true }, port);
    const school = await startSite(SITES.school, port + 1);
    const accounts = [STUDENT_ID, TEACHER_ID].map(id => college.users.get(id));

    console.log(`Demo site: ${college.url} (an older one: ${school.url})`);
    accounts.forEach(({ username, password }) => console.log(`    ${username} / ${password}`));
}

// Importing this module, as the tests do, must not start the two sites, so main runs only when the
// module is the script that Node was given.
if (process.argv[1] && resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
    await main();
}
