/*
 * Compares a running server with the build in dist/app and returns advice on what to change.
 * checkServer goes through basic conditions first and stops at the one that fails; only then does
 * it gather problems with the settings, the files and headers of the app and the frames, and the
 * learning sites. Questions about settings and headers are Check objects that run turns into
 * messages, while compareFiles matches files by digest. Node's fetch doesn't enforce a browser's
 * rules on origins, so the code judges the headers itself. Started directly, it prints the advice
 * and sets the exit code.
 */
import { createHash } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { AppBuild } from '../src/core/constants';
import { APP_FOLDER, FILE_LIST } from './build';
import type { PackagedConfiguration } from './configuration';
import { findFiles } from './files';
import { PACK_LIST } from './pack';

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

/** Browsers refuse these files with another type. */
const TYPES: Record<string, string[]> = {
    '.js': ['text/javascript', 'application/javascript'],
    '.mjs': ['text/javascript', 'application/javascript'],
    '.css': ['text/css'],
    '.svg': ['image/svg+xml'],
    '.wasm': ['application/wasm'],
    '.webmanifest': ['application/manifest+json'],
};

/** Files that are requested at the same time. */
const BATCH = 20;

/** Compressing smaller scripts saves nothing that people notice. */
const SMALL_SCRIPT = 50_000;

/**
 * The message is built before anything is asked, so it can hold values that make sense only if the
 * check fails.
 */
interface Check {
    /** What is wrong when it fails, and what helps. */
    message: string;
    /**
     * An error counts as a failure too: run adds its reason to the message.
     */
    isFine(): Promise<boolean> | boolean;
}

/**
 * The content of dist/app/config.json, which the build copies there from the settings it was made
 * with.
 */
interface Build {
    config: PackagedConfiguration;
    build: AppBuild;
}

/**
 * Asks a running server for what the app needs from it.
 *
 * @param folder The build that the server should have, as `dist/app`.
 * @returns What to change.
 */
export async function checkServer(address: string, folder = join(APP_FOLDER, '..')): Promise<string[]> {
    if (!existsSync(join(folder, 'config.json'))) {
        return ['There is no build to compare the server with. Run "npm run build" first.'];
    }

    const settings: Build = JSON.parse(readFileSync(join(folder, 'config.json'), 'utf8'));
    // Only the origin is used for requests. A path in the address is not lost: checkBasics gets
    // the whole URL and objects to it.
    const { origin } = new URL(address);
    const { framesorigin, sites } = settings.config;

    // Without these, the other checks would give wrong advice.
    for (const check of checkBasics(new URL(address), settings, folder)) {
        // Running them one by one matters, since later checks build on earlier ones: a page can't
        // be looked at before there is a connection.
        const problems = await run([check]);
        if (problems.length) {
            return problems;
        }
    }

    // The local list can be used here because the last basic check has shown that the server has
    // the same one.
    const files: string[] = JSON.parse(readFileSync(join(folder, 'www', FILE_LIST), 'utf8'));
    // The build lists its files before it writes the packs, so these have to be added from their
    // own list.
    const packs: { file: string }[] = JSON.parse(readFileSync(join(folder, 'www', PACK_LIST), 'utf8'));
    // Turns "frames/host.js" into "/host.js?sha256-…", the form that compareFiles takes, because
    // the frames have no list of their own.
    const frames = findFiles('frames', '', folder).map(path => {
        const content = readFileSync(join(folder, path));

        return `${path.replace('frames', '')}?${getDigest(content)}`;
    });

    // The parts run one after another, which keeps the advice in a fixed order and the number of
    // open requests small.
    const problems = [
        ...(await run(checkSettings(settings))),
        ...(await compareFiles(origin, [...files, ...packs.map(({ file }) => file)])),
        ...(await run(checkApp(origin, framesorigin))),
        ...(await compareFiles(framesorigin, frames)),
        ...(await run(checkFrames(origin, framesorigin))),
    ];
    for (const { url } of sites) {
        // The paths of a site start with a slash, so one at the end of its address has to go.
        problems.push(...(await checkSite(url.replace(/\/$/, ''), origin)));
    }

    return problems;
}

/**
 * The order is part of the result, as only the first failure is told. What needs no request comes
 * first.
 */
function checkBasics(app: URL, { config }: Build, folder: string): Check[] {
    const { origin, pathname } = app;
    const isSecure = ({ protocol, hostname }: URL): boolean => protocol === 'https:' || hostname === 'localhost';
    // Browsers treat localhost as secure even without https, which also lets the tests run. Each
    // address must be a whole URL, because new URL throws on anything else.
    const insecure = [config.framesorigin, ...config.sites.map(({ url }) => url)].find(url => !isSecure(new URL(url)));

    return [
        {
            message: 'The app needs https: without it, browsers keep nothing for times without a connection.',
            isFine: () => isSecure(app),
        },
        {
            message: `The app must be at the root of its address, not at ${pathname}. Give it a name of its own.`,
            isFine: () => pathname === '/',
        },
        {
            message: `The app was built for ${config.apporigin}. Set "apporigin" to ${origin}, build again, and publish that: course content talks to no other address.`,
            // This compares text, and an origin has no slash at its end, so "apporigin" must be
            // written without one.
            isFine: () => config.apporigin === origin,
        },
        {
            message: `The app was built for ${insecure}, but browsers only let it talk to addresses with https. Change that, build again, and publish that.`,
            // Undefined means that all addresses passed. The message then has no address to name,
            // but it isn't shown either.
            isFine: () => !insecure,
        },
        checkConnection(origin),
        checkConnection(config.framesorigin),
        {
            message: `${origin}/ does not show the app.`,
            isFine: async () => (await readText(`${origin}/`)).includes('<app-root'),
        },
        {
            message: `${origin} has another build than dist/app. Publish that one.`,
            // The list holds a digest for each file, so a single changed file makes the texts
            // differ. A server that answers with the app's page instead fails here too.
            isFine: async () =>
                (await readText(`${origin}/${FILE_LIST}`)) === readFileSync(join(folder, 'www', FILE_LIST), 'utf8'),
        },
    ];
}

function checkConnection(address: string): Check {
    return {
        message: `${address} can't be reached. Its name needs an address and a certificate that browsers trust.`,
        // Any answer will do, even an error or a redirect. Only a request that fails altogether
        // throws, and run then adds the cause, such as ENOTFOUND.
        isFine: async () => !!(await get(address)),
    };
}

function checkSettings({ config, build }: Build): Check[] {
    // Searching the JSON text finds the address at any depth, but the advice names the outermost
    // setting: a demo address within a student's entry gives "demo_sites".
    const demo = Object.entries(config)
        .filter(([, value]) => JSON.stringify(value).includes('//localhost:8101'))
        .map(([name]) => `"${name}"`);

    return [
        {
            message:
                'The app was built for development. Set "isProduction" to true and "isDevelopment" to false, build again, and publish that.',
            isFine: () => build.isProduction && !build.isDevelopment && !build.isTesting,
        },
        {
            message: `The app was built for the demo site. Change ${demo.join(', ')}, build again, and publish that.`,
            isFine: () => !demo.length,
        },
    ];
}

/** Looks for files that are missing, or that browsers would refuse. The paths come with their digests, as "path?digest". */
async function compareFiles(origin: string, files: string[]): Promise<string[]> {
    // A file ends up in one of these at most, the first that fits, so a missing script isn't also
    // called uncompressed.
    const missing: string[] = [];
    const changed: string[] = [];
    const uncompressed: string[] = [];
    // A set, because one wrong rule on the server affects all files with that ending, and one line
    // is enough.
    const mistyped = new Set<string>();

    const compare = async (file: string): Promise<void> => {
        // Base64 has no question mark, so this gives exactly the path and the digest.
        const [path, digest] = file.split('?');
        const ending = extname(path);
        // A failed request is treated as a missing file, so that it doesn't end the whole
        // comparison.
        const response = await get(origin + path).catch(() => undefined);
        // fetch has already unpacked the content, so the digest fits with and without compression.
        // A body that breaks off counts as empty.
        const content = Buffer.from((await response?.arrayBuffer().catch(() => undefined)) ?? new ArrayBuffer());
        // Drops parameters: "application/javascript; charset=utf-8" becomes
        // "application/javascript".
        const type = response?.headers.get('content-type')?.split(';')[0] ?? '';

        if (!response?.ok || getDigest(content) !== digest) {
            // An address without a file is answered with the app's page.
            const isMissing = !response?.ok || (type === 'text/html' && ending !== '.html');
            (isMissing ? missing : changed).push(path);
        } else if (TYPES[ending]?.includes(type) === false) {
            // Endings that TYPES doesn't name give undefined instead of false above, so they may
            // have any type.
            mistyped.add(ending);
        } else if (ending === '.js' && content.length > SMALL_SCRIPT && !response.headers.has('content-encoding')) {
            // The length is that of the unpacked script, while the header still tells whether it
            // came compressed.
            uncompressed.push(path);
        }
    };
    // The next batch waits for the slowest file of this one: 45 files go as 20, 20 and 5. A failed
    // request can't stop a batch, because compare catches it.
    for (let i = 0; i < files.length; i += BATCH) {
        await Promise.all(files.slice(i, i + BATCH).map(compare));
    }

    // An empty list gives the number 0 instead of a text, and the filter at the end removes it.
    return [
        missing.length && `${origin} lacks ${summarize(missing)}. Publish the build again.`,
        changed.length &&
            `${origin} sends ${summarize(changed)} with another content than the build has. Publish the build again. If that doesn't help, a proxy changes files on their way: switch that off, or browsers never keep the app for times without a connection.`,
        uncompressed.length &&
            `${origin} doesn't compress ${summarize(uncompressed)}. People wait several times as long.`,
        ...[...mistyped].map(ending => `${origin} must send files that end in "${ending}" as "${TYPES[ending][0]}".`),
    ].filter(problem => typeof problem === 'string');
}

function checkApp(origin: string, framesorigin: string): Check[] {
    return [
        {
            message: 'Addresses of screens, such as /main/home, must be answered with index.html.',
            // get doesn't follow redirects, so sending people on to "/" is no substitute for
            // answering with the page.
            isFine: async () => (await readText(`${origin}/main/home`)).includes('<app-root'),
        },
        {
            message: `The app's page needs the header "Permissions-Policy: unload=(self "${framesorigin}")", or older packages lose what they save while they are closed.`,
            isFine: async () =>
                (await get(`${origin}/`)).headers.get('permissions-policy')?.includes(framesorigin) ?? false,
        },
        {
            message: `The app's page needs the header "Content-Security-Policy: frame-ancestors 'self'", or other pages can show it invisibly and have people tap in it.`,
            isFine: async () => (await getFrameAncestors(`${origin}/`)) === "'self'",
        },
        {
            message:
                'index.html, files-worker.js, file-answers.js and app-files.json need the header "Cache-Control: no-cache", or people keep an old app.',
            isFine: () =>
                all(['/', '/files-worker.js', '/file-answers.js', `/${FILE_LIST}`], path =>
                    isRevalidated(origin + path),
                ),
        },
    ];
}

function checkFrames(origin: string, framesorigin: string): Check[] {
    return [
        {
            message: `${framesorigin} must serve nothing else than dist/app/frames: other addresses need the answer 404.`,
            // A server that answers unknown paths with a page, as the app's own server must, gives
            // 200 here and fails.
            isFine: async () => (await get(`${framesorigin}/main/home`)).status === 404,
        },
        {
            message: `${framesorigin} needs the header "Cache-Control: no-cache", or people keep old scripts that don't fit the app.`,
            isFine: () => all(['/host.html', '/worker.js', '/host.js'], path => isRevalidated(framesorigin + path)),
        },
        {
            message: `${framesorigin} sends "X-Frame-Options", so the app can't show the files of courses. Take it away there.`,
            isFine: async () => !(await get(`${framesorigin}/host.html`)).headers.has('x-frame-options'),
        },
        {
            message: `${framesorigin} must let the app alone frame it, by the header "Content-Security-Policy: frame-ancestors ${origin}".`,
            // Only the app's origin may stand there. A further address or a slash at the end makes
            // the texts differ.
            isFine: async () => (await getFrameAncestors(`${framesorigin}/host.html`)) === origin,
        },
        {
            // The second address is malformed. Servers answer it before they look at the settings for a path.
            message: `${framesorigin} must send "Content-Security-Policy: frame-ancestors ${origin}" with all errors too, or a package can stop all others.`,
            isFine: () =>
                all(['/main/home', '/%'], async path => (await getFrameAncestors(framesorigin + path)) === origin),
        },
    ];
}

async function checkSite(site: string, origin: string): Promise<string[]> {
    // Unlike get, this follows redirects, because checkSite wants to know where they end. For
    // OPTIONS it sends the headers with which a browser asks for permission before a POST.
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

    // Without a connection, all questions below would fail for the same reason, so only this one
    // is told.
    const silence = await run([checkConnection(site)]);
    if (silence.length) {
        return silence;
    }

    const answer = await ask(SITE_PATHS[0], 'GET').catch(() => undefined);
    // This comes before the look at the status, so that a redirect is named even if its target
    // answers with an error.
    if (answer?.redirected) {
        const target = answer.url.replace(/(\/webservice\/rest\/server\.php|\/login\/index\.php|\/)?(\?.*)?$/, '');

        return [
            `${site} leads to another address, which browsers don't let the app follow. Set "url" under "sites" to "${target}", build again, and publish that.`,
        ];
    }
    if (!answer?.ok) {
        return [`${site} does not answer requests of the app. Are the mobile web services switched on?`];
    }

    return run([
        {
            message: `${site} must send "Access-Control-Allow-Origin" for what the app asks: ${SITE_PATHS.join(', ')}.`,
            isFine: () => all(SITE_PATHS, async path => !!(await getAllowed(path, 'GET'))),
        },
        {
            // Two headers arrive joined by a comma, and browsers take neither.
            message: `${site} sends "Access-Control-Allow-Origin" twice or for another address. It has to be once "*" or "${origin}".`,
            // A missing header passes here, since the check above already reports it. A doubled
            // one arrives as "*, *", which is not in the list.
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

                    // Both are needed: browsers drop the real request if the answer to OPTIONS is
                    // an error, even when its headers are right.
                    return ok && headers.has('access-control-allow-headers');
                }),
        },
    ]);
}

/**
 * Goes on after a failure and keeps the order of the checks. An empty result means that all
 * passed.
 */
async function run(checks: Check[]): Promise<string[]> {
    const messages: string[] = [];

    for (const { message, isFine } of checks) {
        try {
            if (!(await isFine())) {
                messages.push(message);
            }
        } catch (error) {
            // When a connection fails, Node's fetch throws an error that only says so in general.
            // The useful reason, such as an unknown name, is in its cause.
            const { cause, message: reason } = error as Error;

            messages.push(`${message} (${cause instanceof Error ? cause.message : reason})`);
        }
    }

    return messages;
}

/**
 * Asks for all paths at once. If one request throws, so does this, and run reports it as a failure
 * with its reason.
 */
async function all(paths: string[], isFine: (path: string) => Promise<boolean>): Promise<boolean> {
    return (await Promise.all(paths.map(isFine))).every(Boolean);
}

/** The app's files are where they are asked for: the service worker can't use what it is redirected to. */
function get(url: string): Promise<Response> {
    // In Node, "manual" returns the redirect itself with its status from 300 to 399, so "ok" is
    // false and compareFiles counts the file as missing.
    return fetch(url, { redirect: 'manual' });
}

/**
 * The status isn't looked at, so callers have to recognize the right page by its text.
 */
async function readText(url: string): Promise<string> {
    return (await get(url)).text();
}

async function isRevalidated(url: string): Promise<boolean> {
    // Any of the three makes browsers ask again before they use a copy. Without the header the
    // answer is false, because browsers may then choose a time themselves.
    return /no-cache|no-store|max-age=0/.test((await get(url)).headers.get('cache-control') ?? '');
}

async function getFrameAncestors(url: string): Promise<string | undefined> {
    const policy = (await get(url)).headers.get('content-security-policy') ?? '';

    // Directives are separated by semicolons, and several policies arrive joined by commas, so
    // both end a value. "default-src 'self'; frame-ancestors 'self'" gives "'self'"; without the
    // directive the result is undefined.
    return /(?:^|[;,])\s*frame-ancestors\s+([^;,]+)/.exec(policy)?.[1].trim();
}

/**
 * Must stay the same as the digest in the build's file list: "sha256-" and then base64.
 */
function getDigest(content: Buffer): string {
    return `sha256-${createHash('sha256').update(content).digest('base64')}`;
}

function summarize(paths: string[]): string {
    // Three paths are all named, while four become two names "and 2 more files", so the plural is
    // right in each case.
    return paths.length > 3 ? `${paths.slice(0, 2).join(', ')} and ${paths.length - 2} more files` : paths.join(', ');
}

// True only when the tool is started by itself, so that the tests can import checkServer without
// running this.
if (process.argv[1] === fileURLToPath(import.meta.url)) {
    const [address = ''] = process.argv.slice(2);
    // An address that was left out is an empty text here, which is no URL either, so both mistakes
    // get the same hint.
    if (!URL.canParse(address)) {
        console.error('Name the address of the app, such as https://app.school.example');
        process.exit(2);
    }

    const problems = await checkServer(address);
    console.log(
        problems.length ? problems.map(problem => `- ${problem}`).join('\n') : `${address} has all that the app needs.`,
    );
    // Scripts can tell the results apart: 0 for no problems, 1 for advice, and 2 above for an
    // unusable address.
    process.exit(problems.length ? 1 : 0);
}
