import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { APP_FOLDER } from '../tools/build';
import { expect, test } from './kit/test';

interface Pack {
    path: string;
    /** With their digests. */
    files: string[];
}

function readPacks(): Pack[] {
    const packs: { file: string; contents: [file: string][] }[] = JSON.parse(
        readFileSync(join(APP_FOLDER, 'app-packs.json'), 'utf8'),
    );

    return packs.map(({ file, contents }) => ({ path: file.split('?')[0], files: contents.map(([name]) => name) }));
}

/** Has the page begin to keep the app, as it does some time after somebody has signed in. */
async function storeApp(): Promise<void> {
    (await navigator.serviceWorker.ready).active?.postMessage('store-app');
}

test('Somebody who has signed in finds the app again, even without a connection', async ({ app }) => {
    await app.signIn();
    await expect(app.page).toHaveTitle('Tavisk App');
    await expect(app.page.getByText('Wetland Ecology').first()).toBeVisible();
    await app.takeScreenshot('start');

    await app.setOffline(true);
    await app.page.reload();

    await expect(app.page).toHaveURL(/\/main\//);
    await expect(app.page.getByRole('tab', { name: 'Home' }).first()).toBeVisible();
});

test('The app is kept in a few requests, and opens on a network that never answers', async ({ app, context }) => {
    await app.openAs('student');
    // Icons and languages by the dozen come in packs.
    await context.route(/\/assets\/(fonts|lang)\/.*\.(svg|json)$/, (route, request) =>
        request.serviceWorker() ? route.abort() : route.fallback(),
    );
    await app.keep('everything');
    await context.unrouteAll();

    // Each file comes from the device as it was built.
    await context.route('**/*', route => route.abort());
    const broken = await app.page.evaluate(async () => {
        const build = await caches.open((await caches.keys()).find(name => name.startsWith('app-'))!);
        const files: string[] = await (await build.match('/app-files.json'))!.json();
        const findBroken = async (file: string): Promise<string[]> => {
            const [path, digest] = file.split('?sha256-');
            const content = await (await fetch(path)).arrayBuffer().catch(() => new ArrayBuffer());
            const found = new Uint8Array(await crypto.subtle.digest('SHA-256', content));

            return btoa(String.fromCharCode(...found)) === digest ? [] : [path];
        };

        return files.length > 500 ? (await Promise.all(files.map(findBroken))).flat() : files;
    });
    expect(broken).toEqual([]);
    await context.unrouteAll();

    await context.route('**/*', () => undefined);
    await app.page.reload();

    await expect(app.page.getByRole('tab', { name: 'Home' }).first()).toBeVisible();
});

test('What has come of the app serves when the connection is lost before the rest', async ({
    app,
    context,
    servers,
}) => {
    const { page } = app;
    const findPacks = (folder: string): Pack[] => readPacks().filter(({ files }) => files[0].startsWith(folder));

    await app.open();
    await expect(page.getByRole('textbox', { name: 'Username' })).toBeVisible();
    servers.keptPart = 'everything';
    // The screens come first. What shows documents and formulas follows when they are whole.
    for (const [first, next] of [findPacks('/chunk-'), findPacks('/assets/lib/')]) {
        let isLost = false;
        await context.route('http://localhost:8100/**', async (route, request) => {
            const { pathname } = new URL(request.url());
            if (pathname === first.path) {
                // The app is in use meanwhile.
                await page.evaluate(async () => void (await fetch('/assets/lang/en.json')));
            }
            isLost ||= pathname === next.path;
            await (isLost ? route.abort() : route.fallback());
        });
        await page.evaluate(storeApp);
        await expect.poll(() => isLost, { timeout: 60_000 }).toBe(true);

        const load = (path: string): Promise<boolean> =>
            fetch(path).then(
                ({ ok }) => ok,
                () => false,
            );
        expect(await page.evaluate(load, first.files[0].split('?')[0])).toBe(true);
        await context.unrouteAll();
    }
});

test('An update packs what an older version of the app has kept file by file', async ({ app, context }) => {
    const { page } = app;
    const [{ files }] = readPacks().filter(pack => pack.files.length > 20 && !pack.files[0].startsWith('/assets/lib/'));
    const all: string[] = JSON.parse(readFileSync(join(APP_FOLDER, 'app-files.json'), 'utf8'));
    const list = [...files, ...all.filter(file => file.startsWith('/index.html?'))];

    await app.open();
    await expect(page.getByRole('textbox', { name: 'Username' })).toBeVisible();
    await page.evaluate(async older => {
        const build = await caches.open('app-older');
        await build.addAll(older.map(file => file.split('?')[0]));
        await build.put('/app-files.json', new Response(JSON.stringify(older)));
    }, list);
    await context.route('**/app-files.json', route => route.fulfill({ json: list.toReversed() }));
    await page.evaluate(storeApp);

    const countKept = async (): Promise<number> => {
        const names = (await caches.keys()).filter(name => name.startsWith('app-'));

        return names.includes('app-older') ? 0 : (await (await caches.open(names[0])).keys()).length;
    };
    // The page, the list, a pack, and what is where in it.
    await expect.poll(() => page.evaluate(countKept)).toBe(4);
});

test('Who loses the connection before the form has come gets it afterwards', async ({ app, context }) => {
    const { page } = app;
    const definesForm = /selectors:\[\[["'`]core-login-other-ways/;
    const scripts = readdirSync(APP_FOLDER).filter(name => name.endsWith('.js'));
    const script = scripts.find(name => definesForm.test(readFileSync(join(APP_FOLDER, name), 'utf8')));

    await context.route(`**/${script}`, route => route.abort());
    await app.open();
    await expect(page.getByRole('button', { name: 'Try again' })).toBeVisible();

    await context.unrouteAll();
    await page.getByRole('button', { name: 'Try again' }).click();
    await expect(page.getByRole('textbox', { name: 'Username' })).toBeVisible();
});

test('A new version of the app replaces the old one as a whole', async ({ app, context }) => {
    const { page } = app;
    const expectTab = (name: string): Promise<void> => expect(page.getByRole('tab', { name }).first()).toBeVisible();

    await app.openAs('student');
    await app.keep('screens');

    // The next version differs in its page and in a text. One of its files can't be had at first.
    const [list, index, texts] = await page.evaluate(() =>
        Promise.all(
            ['/app-files.json', '/index.html', '/assets/lang/en.json'].map(async path => (await fetch(path)).text()),
        ),
    );
    const files: Record<string, string> = {
        '/index.html': index.replace('<body', '<body data-version="next"'),
        '/assets/lang/en.json': texts.replace('"Home"', '"Front door"'),
        '/assets/new.svg': '<svg xmlns="http://www.w3.org/2000/svg" />',
    };
    const kept = (JSON.parse(list) as string[]).filter(file => !(file.split('?')[0] in files));
    const changed = Object.entries(files).map(
        ([path, content]) => `${path}?sha256-${createHash('sha256').update(content).digest('base64')}`,
    );
    let isOffline = false;
    let isWhole = false;
    const setOffline = async (offline: boolean): Promise<void> => {
        // Answers given below would come all the same.
        isOffline = offline;
        await app.setOffline(offline);
    };

    await context.route('http://localhost:8100/**', (route, request) => {
        const { pathname } = new URL(request.url());
        const path = pathname.includes('.') ? pathname : '/index.html';

        if (isOffline) {
            return route.abort();
        }
        if (path === '/app-files.json') {
            return route.fulfill({ json: [...kept, ...changed] });
        }
        if (path === '/assets/new.svg' && !isWhole) {
            return route.fulfill({ body: files[path].slice(0, 10) });
        }

        return path in files ? route.fulfill({ body: files[path], contentType: 'text/html' }) : route.fallback();
    });

    await page.reload();
    await expectTab('Front door');

    await setOffline(true);
    await page.reload();
    await expectTab('Home');

    isWhole = true;
    await setOffline(false);
    await page.reload();
    await expectTab('Front door');
    await app.keep('screens', 'data-version="next"');

    await setOffline(true);
    await page.reload();
    await expectTab('Front door');
});

test('A script that somebody has changed on the device never runs', async ({ app }) => {
    const { page } = app;
    const isIntact = (): Promise<boolean> => page.evaluate(() => !('isChanged' in window));
    await app.openAs('student');
    await app.keep('screens');

    // As a site's plug-in could do it.
    await page.evaluate(async () => {
        const { pathname } = new URL(document.querySelector<HTMLScriptElement>('script[src*="main-"]')!.src);
        const code = await (await fetch(pathname)).text();
        const build = await caches.open((await caches.keys()).find(name => name.startsWith('app-'))!);
        for (const request of await build.keys()) {
            if (/packs.+json$/.test(request.url)) {
                const { [pathname]: _, ...others } = await (await build.match(request))!.json();
                await build.put(request, new Response(JSON.stringify(others)));
            }
        }
        const headers = { 'Content-Type': 'text/javascript' };
        await build.put(pathname, new Response(`window.isChanged = true; ${code}`, { headers }));
    });
    // The browser ends the worker when it is idle. A new one knows nothing of the files before.
    const session = await page.context().newCDPSession(page);
    await session.send('ServiceWorker.enable');
    await session.send('ServiceWorker.stopAllWorkers');
    await page.reload();

    await expect(page.getByRole('tab', { name: 'Home' }).first()).toBeVisible();
    expect(await isIntact()).toBe(true);
    await app.keep('screens');
    await app.setOffline(true);
    await page.reload();
    await expect(page.getByRole('tab', { name: 'Home' }).first()).toBeVisible();
    expect(await isIntact()).toBe(true);
});

test('Browsers offer to keep the app on the home screen, in the colours that it has', async ({ app }) => {
    const { page } = app;
    await app.openAs('student');

    const browser = await page.context().newCDPSession(page);
    const { installabilityErrors } = await browser.send('Page.getInstallabilityErrors');
    // Tests run in windows that leave nothing behind, which nothing can be kept from.
    expect(installabilityErrors.filter(({ errorId }) => errorId !== 'in-incognito')).toEqual([]);

    const bar = page.locator('meta[name="theme-color"]');
    await expect(bar).toHaveAttribute('content', '#fff');
    await app.configure({ forceColorScheme: 'dark' });
    await app.open();
    await expect(bar).toHaveAttribute('content', '#1a1d27');
});

test('Who has the app open when a new version comes is offered that, or goes on with the old one', async ({
    app,
    context,
}) => {
    const { page } = app;
    const message = page.getByRole('textbox', { name: 'New message' });
    let isReplaced = false;

    // The next version on the server has other scripts, and for unknown addresses there is the page.
    const nextPage = readFileSync(join(APP_FOLDER, 'index.html'), 'utf8').replace('<body', '<body data-version="next"');
    await context.route(/:8100\/(index.html|chunk-[\w-]+\.js|[^.]*)$/, route =>
        isReplaced ? route.fulfill({ body: nextPage, contentType: 'text/html' }) : route.fallback(),
    );

    await app.openAs('student');
    await page.getByRole('tab', { name: /Messages/ }).click();
    await page.getByText('Daniel Lindqvist').click();
    await message.fill('Half a sentence');
    await app.untilStored(1000);

    // In the first moments the app isn't on the device yet.
    isReplaced = true;
    page.once('dialog', dialog => {
        isReplaced = false;
        void dialog.accept();
    });
    const reload = page.waitForEvent('load');
    await page.getByRole('button', { name: 'Display options' }).click();
    await reload;
    await expect(message).toHaveValue('Half a sentence');

    // Later each window has its own version, whatever another one shows.
    await app.keep('screens');
    isReplaced = true;
    const other = await context.newPage();
    await other.goto('/');
    await expect(other.locator('body[data-version]')).toBeAttached();
    await page.getByRole('button', { name: 'Display options' }).click();
    await page.getByText('Profile').click();
    await expect(page.getByRole('heading', { name: 'Daniel Lindqvist' }).last()).toBeVisible();
    await expect(page).toHaveURL(/user/);
});
