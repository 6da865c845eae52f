import { readConfiguration } from './configuration';

/**
 * Asks a running server for what the app needs from it, and says what to change. The other addresses are those of the
 * configuration that the app was built with.
 *
 *     npm run check-server -- https://app.school.example
 */
const [address = ''] = process.argv.slice(2);
const { apporigin, framesorigin, sites } = readConfiguration();

/** What the app asks a learning site for from another origin. */
const SITE_PATHS = [
    '/webservice/rest/server.php',
    '/webservice/upload.php',
    '/webservice/pluginfile.php',
    '/tokenpluginfile.php',
    '/login/token.php',
    '/lib/ajax/service.php',
    '/lib/ajax/service-nologin.php',
    '/theme/image.php',
];

interface Check {
    /** What is wrong when it fails, and what helps. */
    message: string;
    isFine(): Promise<boolean>;
}

if (!URL.canParse(address)) {
    console.error('Name the address of the app, such as https://app.school.example');
    process.exit(2);
}

const app = new URL(address);
const origin = app.origin;
const problems = [...(await run(checkApp())), ...(await run(checkFrames()))];

for (const { url } of sites) {
    problems.push(...(await run(checkSite(url.replace(/\/$/, '')))));
}

console.log(
    problems.length ? problems.map(problem => `- ${problem}`).join('\n') : `${origin} has all that the app needs.`,
);
process.exit(problems.length ? 1 : 0);

function checkApp(): Check[] {
    const isPage = async (path: string): Promise<boolean> => (await (await get(path)).text()).includes('<app-root>');

    return [
        {
            message: 'The app needs https: without it, browsers keep nothing for times without a connection.',
            isFine: async () => app.protocol === 'https:' || app.hostname === 'localhost',
        },
        {
            message: `The app must be at the root of its address, not at ${app.pathname}. Give it a name of its own.`,
            isFine: async () => app.pathname === '/',
        },
        { message: `${origin}/ does not show the app.`, isFine: () => isPage('/') },
        {
            message: 'Addresses of screens, such as /main/home, must be answered with index.html.',
            isFine: () => isPage('/main/home'),
        },
        {
            message: `The app's page needs the header "Permissions-Policy: unload=(self "${framesorigin}")", or older packages lose what they save while they are closed.`,
            isFine: async () => (await get('/')).headers.get('permissions-policy')?.includes(framesorigin) ?? false,
        },
        {
            message: 'Scripts are not compressed. People load 12 MB instead of 5.',
            isFine: async () => !!(await getScript()).headers.get('content-encoding'),
        },
        {
            message:
                'index.html, files-worker.js and app-files.json need the header "Cache-Control: no-cache", or people keep an old app.',
            isFine: () =>
                all(['/', '/files-worker.js', '/app-files.json'], async path =>
                    /no-cache|no-store|max-age=0/.test((await get(path)).headers.get('cache-control') ?? ''),
                ),
        },
        {
            message: 'Files that end in ".wasm" need the type "application/wasm".',
            isFine: async () => hasType(await get('/assets/sqlite/sqlite3.wasm'), 'application/wasm'),
        },
        {
            message: 'Files that end in ".mjs" need the type "text/javascript", or PDFs in packages stay blank.',
            isFine: async () => {
                const response = await get('/assets/lib/pdfjs/build/pdf.min.mjs');

                return hasType(response, 'text/javascript') || hasType(response, 'application/javascript');
            },
        },
        {
            message: 'app.webmanifest needs the type "application/manifest+json".',
            isFine: async () => hasType(await get('/app.webmanifest'), 'application/manifest+json'),
        },
    ];
}

function checkFrames(): Check[] {
    const get = (path: string): Promise<Response> => fetch(framesorigin + path);

    return [
        {
            message: `The app was built for ${apporigin}. Set "apporigin" to ${origin}, and build again: course content talks to no other address.`,
            isFine: async () => apporigin === origin,
        },
        {
            message: `${framesorigin}/host.html is missing. Serve dist/app/frames there.`,
            isFine: async () => (await get('/host.html')).ok && (await get('/worker.js')).ok,
        },
        {
            message: `${framesorigin} serves the files of another build. Copy dist/app/frames there again: its app-origin.js must name ${origin}.`,
            isFine: async () => (await (await get('/app-origin.js')).text()).includes(`'${origin}'`),
        },
        {
            message: `${framesorigin} must serve nothing else: other addresses need the answer 404.`,
            isFine: async () => (await get('/main/home')).status === 404,
        },
        {
            message: `${framesorigin} sends "X-Frame-Options", so the app can't show the files of courses. Take it away there.`,
            isFine: async () => !(await get('/host.html')).headers.has('x-frame-options'),
        },
        {
            message: `${framesorigin} must let the app alone frame it, by the header "Content-Security-Policy: frame-ancestors ${origin}".`,
            isFine: async () => {
                const policy = (await get('/host.html')).headers.get('content-security-policy') ?? '';
                const [, ancestors] = /(?:^|[;,])\s*frame-ancestors\s+([^;,]+)/.exec(policy) ?? [];

                return ancestors?.trim() === origin;
            },
        },
    ];
}

function checkSite(site: string): Check[] {
    const ask = (path: string, method: string): Promise<Response> =>
        fetch(site + path, {
            method,
            headers: {
                Origin: origin,
                ...(method === 'OPTIONS'
                    ? { 'Access-Control-Request-Method': 'POST', 'Access-Control-Request-Headers': 'content-type' }
                    : {}),
            },
        });
    const getAllowed = async (path: string, method: string): Promise<string> =>
        (await ask(path, method)).headers.get('access-control-allow-origin') ?? '';

    return [
        {
            message: `${site} must send "Access-Control-Allow-Origin" for what the app asks: ${SITE_PATHS.join(', ')}.`,
            isFine: () => all(SITE_PATHS, async path => !!(await getAllowed(path, 'GET'))),
        },
        {
            // Two headers arrive joined by a comma, and browsers take neither.
            message: `${site} sends "Access-Control-Allow-Origin" twice or for another address. It has to be once "*" or "${origin}".`,
            isFine: () => all(SITE_PATHS, async path => ['', '*', origin].includes(await getAllowed(path, 'GET'))),
        },
        {
            message: `${site} must let the app see its time: "Access-Control-Expose-Headers" has to name "Date".`,
            isFine: async () =>
                /\bdate\b/i.test((await ask(SITE_PATHS[0], 'GET')).headers.get('access-control-expose-headers') ?? ''),
        },
        {
            message: `${site} must answer the method OPTIONS with success and the header "Access-Control-Allow-Headers".`,
            isFine: () =>
                all(SITE_PATHS, async path => {
                    const { ok, headers } = await ask(path, 'OPTIONS');

                    return ok && headers.has('access-control-allow-headers');
                }),
        },
    ];
}

async function run(checks: Check[]): Promise<string[]> {
    const messages: string[] = [];

    for (const { message, isFine } of checks) {
        try {
            if (!(await isFine())) {
                messages.push(message);
            }
        } catch (error) {
            const { cause, message: reason } = error as Error;

            messages.push(`${message} (${cause instanceof Error ? cause.message : reason})`);
        }
    }

    return messages;
}

async function all(paths: string[], isFine: (path: string) => Promise<boolean>): Promise<boolean> {
    return (await Promise.all(paths.map(isFine))).every(Boolean);
}

function get(path: string): Promise<Response> {
    return fetch(origin + path);
}

async function getScript(): Promise<Response> {
    const [, path] = /<script src="([^"]+)"/.exec(await (await get('/')).text()) ?? [];

    return get(`/${path}`);
}

function hasType(response: Response, type: string): boolean {
    return response.ok && response.headers.get('content-type')?.split(';')[0] === type;
}
