/*
 * Runs checkServer against three local servers, for the app, the frames and a learning site, which
 * serve a tiny build from a temporary folder. By default they do all that the check asks for. A
 * test calls check with changed settings or a fault: check writes config.json, puts the fault into
 * the shared variable spoil and starts the check, and the servers pass each answer through spoil
 * before they send it. Since the folder, the origins and spoil are shared, only one check may run
 * at a time.
 */
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, extname, join } from 'node:path';
import { after, before, test } from 'node:test';
import { gzipSync } from 'node:zlib';
import { checkServer } from './check-server';

type Part = 'app' | 'frames' | 'site';

interface Answer {
    status: number;
    headers: Record<string, string>;
    body: string;
}

const TYPES: Record<string, string> = {
    '.html': 'text/html',
    '.js': 'application/javascript; charset=utf-8',
    '.wasm': 'application/wasm',
};
const PAGE = '<app-root></app-root>';
const SCRIPT = '/main-Abcd1234.js';

const folder = mkdtempSync(join(tmpdir(), 'check-server-'));
/**
 * Empty until the before hook knows the ports, so only code that runs within a test or a request
 * may read it.
 */
const origins = {} as Record<Part, string>;
/** What is wrong with the servers at the moment. */
let spoil: (answer: Answer, part: Part, path: string) => void = () => undefined;

/**
 * They are created here but listen only from the before hook on. Their order has to match the list
 * of names there, which gives each origin its key.
 */
const servers = (['app', 'frames', 'site'] as const).map(part =>
    createServer((request, response) => {
        const path = request.url ?? '';
        const answer = { app: answerApp, frames: answerFrames, site: answerSite }[part](path);

        // This has to come before the answer is taken apart, or a new status or body would not be
        // sent.
        spoil(answer, part, path);
        const { status, headers, body } = answer;
        // The header decides whether the body is compressed, so a fault that deletes the header
        // sends a plain body that is still readable.
        response.writeHead(status, headers).end(headers['Content-Encoding'] ? gzipSync(body) : body);
    }),
);

before(async () => {
    for (const [index, server] of servers.entries()) {
        // Port 0 lets the system choose a free one, which is known only once the server listens.
        await new Promise<void>(done => server.listen(0, 'localhost', done));
        origins[(['app', 'frames', 'site'] as const)[index]] =
            `http://localhost:${(server.address() as AddressInfo).port}`;
    }

    // The script has 5 × 20,000 = 100,000 bytes. It must stay above the 50,000 from which
    // checkServer asks for compression.
    const files = { '/index.html': PAGE, [SCRIPT]: '/* */'.repeat(20_000), '/files-worker.js': '1', '/a.wasm': 'x' };
    write('www/packs/1.pack', 'pack');
    // Packs have a list of their own, which checkServer reads next to app-files.json, so the pack
    // is not among the files above.
    write('www/app-packs.json', JSON.stringify([{ file: `/packs/1.pack?${getDigest('pack')}` }]));
    write(
        'www/app-files.json',
        JSON.stringify(Object.entries(files).map(([path, text]) => `${path}?${getDigest(text)}`)),
    );
    Object.entries(files).forEach(([path, text]) => write(`www${path}`, text));
    ['host.html', 'host.js', 'worker.js'].forEach(name => write(`frames/${name}`, name));
});

after(() => {
    servers.forEach(server => server.close());
    rmSync(folder, { recursive: true });
});

test('Nothing is said against a server that follows the guide', async () => {
    assert.deepEqual(await check(), []);
});

/**
 * Each fault has to break one check alone, because the loop below expects exactly one line. A
 * fault that touches more paths than it needs can set off a second message.
 */
const faults: [fault: string, message: RegExp, spoil: typeof spoil][] = [
    ['a script is missing', /lacks \/main-Abcd1234\.js/, on('app', SCRIPT, answer => (answer.status = 404))],
    [
        'a missing script is answered with the page',
        /lacks \/main-Abcd1234\.js/,
        on('app', SCRIPT, answer => Object.assign(answer, answerApp('/'))),
    ],
    ['a pack is missing', /lacks \/packs\/1\.pack/, on('app', '/packs/1.pack', answer => (answer.status = 404))],
    [
        'a proxy changes the page',
        /sends \/index\.html with another content/,
        on('app', /^\/(index\.html)?$/, answer => (answer.body += '<!-- faster -->')),
    ],
    [
        'scripts have a wrong type',
        /"\.js" as "text\/javascript"/,
        on('app', /\.js$/, setHeader('Content-Type', 'text/plain')),
    ],
    [
        'scripts are not compressed',
        /compress \/main/,
        on('app', SCRIPT, ({ headers }) => delete headers['Content-Encoding']),
    ],
    ['the page is cached', /people keep an old app/, on('app', '/', setHeader('Cache-Control', 'max-age=3600'))],
    ['anybody may frame the app', /frame-ancestors 'self'/, on('app', '/', setHeader('Content-Security-Policy', ''))],
    ['packages may not save late', /unload=/, on('app', '/', setHeader('Permissions-Policy', ''))],
    ['screens have no page', /\/main\/home/, on('app', '/main/home', answer => (answer.body = 'Not found'))],
    ['frames are cached', /old scripts/, on('frames', /./, setHeader('Cache-Control', 'max-age=2592000'))],
    ['frames are of another build', /sends \/host\.js/, on('frames', '/host.js', answer => (answer.body = 'old'))],
    [
        'an error page of the frames can be framed',
        /with all errors/,
        on('frames', '/%', setHeader('Content-Security-Policy', '')),
    ],
    ['the site is down', /does not answer/, on('site', /./, answer => (answer.status = 502))],
    ['the site allows the app twice', /twice/, on('site', /./, setHeader('Access-Control-Allow-Origin', '*, *'))],
];
for (const [fault, message, spoilWithIt] of faults) {
    test(`One line tells that ${fault}`, async () => {
        const problems = await check({}, spoilWithIt);

        assert.equal(problems.length, 1, problems.join('\n'));
        assert.match(problems[0], message);
    });
}

test('Settings that were meant for development are named', async () => {
    const demo = 'http://localhost:8101';
    const config = { demo_sites: { student: { url: demo } }, orvelaappurl: `${demo}/app` };

    // The messages about settings come first, in the order of checkSettings. That nothing follows
    // them shows that the servers themselves still pass.
    const [production, site, ...others] = await check({ config, build: { isProduction: false } });

    assert.match(production, /"isProduction"/);
    assert.match(site, /"demo_sites", "orvelaappurl"/);
    assert.deepEqual(others, []);
    // This flag alone is enough, with isProduction still true.
    assert.match((await check({ build: { isDevelopment: true } })).join(), /"isDevelopment"/);
});

test('A second name or a site without an address gives one line', async () => {
    // The ending .invalid is reserved and never gets an address, so the lookup fails with
    // ENOTFOUND on any network.
    const nobody = 'https://nobody.invalid';

    // The frames' address fails among the basic checks and ends everything there. The site's
    // address fails later, in checkSite, which then skips its other questions.
    for (const config of [{ framesorigin: nobody }, { sites: [{ url: nobody }] }]) {
        const problems = await check({ config });

        assert.equal(problems.length, 1, problems.join('\n'));
        assert.match(problems[0], /^https:\/\/nobody\.invalid can't be reached.*ENOTFOUND/);
    }
});

test('The address that a site leads to is named', async () => {
    // The second value is what remains of the target: "/learn/webservice/rest/server.php" loses
    // the path of the service and leaves "/learn", and "/login/index.php" leaves only the origin.
    for (const [target, address] of [
        ['/learn/webservice/rest/server.php', '/learn'],
        ['/learn/', '/learn'],
        ['/login/index.php', ''],
    ]) {
        const problems = await check({}, (answer, part, path) => {
            // The target itself answers normally, or the redirect would lead to itself without
            // end.
            if (part === 'site' && path !== target) {
                Object.assign(answer, { status: 301, headers: { ...answer.headers, Location: origins.site + target } });
            }
        });

        assert.equal(problems.length, 1, problems.join('\n'));
        // The quotes on both sides make sure that nothing is left after the address, not even a
        // slash.
        assert.ok(problems[0].includes(` "${origins.site}${address}"`), problems[0]);
    }
});

test('Nothing else is said after a basic fault', async () => {
    // Everything else is wrong too.
    const spoilAll = (answer: Answer): void => void Object.assign(answer, { status: 500, headers: {}, body: '' });
    const expectOne = async (message: RegExp, ...fault: Parameters<typeof check>): Promise<void> => {
        const problems = await check(...fault);
        assert.equal(problems.length, 1, problems.join('\n'));
        assert.match(problems[0], message);
    };

    // The cases follow the order of checkBasics. Each passes the checks before its own, and this
    // first one ends before any request is made.
    await expectOne(/needs https/, {}, spoilAll, 'http://app.school.example');
    await expectOne(/not at \/app\//, {}, spoilAll, `${origins.app}/app/`);
    await expectOne(
        /built for https:\/\/app\.school\.example/,
        { config: { apporigin: 'https://app.school.example' } },
        spoilAll,
    );
    await expectOne(
        /built for http:\/\/learn/,
        { config: { sites: [{ url: 'http://learn.school.example' }] } },
        spoilAll,
    );
    // An answer with status 500 still counts as a connection, so the check gets as far as the
    // missing page.
    await expectOne(/does not show the app/, {}, spoilAll);
    // Here "/" stays intact, so the page is found, and the empty app-files.json is the first thing
    // that differs.
    await expectOne(/another build/, {}, (answer, _, path) => path !== '/' && spoilAll(answer));
});

/**
 * The default address is read at each call, when the origins are known.
 */
function check(
    settings: { config?: object; build?: object } = {},
    fault: typeof spoil = () => undefined,
    address = origins.app,
): Promise<string[]> {
    const { app: apporigin, frames: framesorigin, site } = origins;
    // The settings of a test come last, so they replace whole entries: a test that gives sites no
    // longer asks the local one.
    const config = { apporigin, framesorigin, sites: [{ url: site }], demo_sites: {}, ...settings.config };
    const build = { isProduction: true, isDevelopment: false, isTesting: false, ...settings.build };
    write('config.json', JSON.stringify({ config, build }));
    // The fault stays in place until the next call replaces it.
    spoil = fault;

    return checkServer(address, folder);
}

/** Spoils the answers to some requests. */
function on(where: Part, paths: string | RegExp, change: (answer: Answer) => unknown): typeof spoil {
    return (answer, part, path) => {
        // A string has to be the whole path, while a RegExp may match a part of it: /./ takes all
        // paths.
        if (part === where && (typeof paths === 'string' ? path === paths : paths.test(path))) {
            change(answer);
        }
    };
}

/**
 * Spell the name as the answer does. The headers are a plain object, where another spelling would
 * be a second entry instead of a replacement.
 */
function setHeader(name: string, value: string): (answer: Answer) => unknown {
    return ({ headers }) => (headers[name] = value);
}

/**
 * Unknown paths get index.html with status 200, as addresses of screens need it. "/" is tested
 * apart because it exists too, as a folder.
 */
function answerApp(path: string): Answer {
    const answer = serveFile('www', path !== '/' && existsSync(join(folder, 'www', path)) ? path : '/index.html');
    Object.assign(answer.headers, {
        'Cache-Control': 'no-cache',
        'Content-Encoding': 'gzip',
        'Content-Security-Policy': "frame-ancestors 'self'",
        'Permissions-Policy': `unload=(self "${origins.frames}")`,
    });

    return answer;
}

/**
 * Unlike the app, this server answers unknown paths with 404. The headers are added to these
 * errors as well, since checkFrames asks for them at "/main/home" and "/%".
 */
function answerFrames(path: string): Answer {
    const answer = serveFile('frames', path);
    Object.assign(answer.headers, {
        'Cache-Control': 'no-cache',
        'Content-Security-Policy': `frame-ancestors ${origins.app}`,
    });

    return answer;
}

/**
 * All paths and methods get this answer, OPTIONS included. The check looks only at the status and
 * headers of a site, so the body doesn't matter.
 */
function answerSite(): Answer {
    const headers = {
        'Access-Control-Allow-Origin': origins.app,
        'Access-Control-Allow-Headers': '*',
        'Access-Control-Expose-Headers': 'Date',
    };

    return { status: 200, headers, body: '{}' };
}

/**
 * Each call makes a new answer with its own headers, so callers and faults can change it without
 * an effect on the next request.
 */
function serveFile(part: string, path: string): Answer {
    const file = join(folder, part, path);
    if (path === '/' || !existsSync(file)) {
        return { status: 404, headers: {}, body: '' };
    }

    // Lists and packs fall back to the general type, which is fine because checkServer expects no
    // certain type for their endings.
    const headers = { 'Content-Type': TYPES[extname(path)] ?? 'application/octet-stream' };

    return { status: 200, headers, body: readFileSync(file, 'utf8') };
}

function write(path: string, content: string): void {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), content);
}

/**
 * Has the same form as the digests that the build writes, or all files would seem changed.
 */
function getDigest(content: string): string {
    return `sha256-${createHash('sha256').update(content).digest('base64')}`;
}
