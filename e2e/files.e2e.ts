/*
 * Opens files of courses in a real browser and checks who can see them, and when: again after a
 * reload without a connection, no longer after signing out, and never as a way into the app.
 * Stored files have addresses under `/_fs/`, and the tests look at them from two sides, through
 * the page that shows them and through the browser's private file system, whose folder `files` is
 * searched name by name. The order of steps carries each test: rows are added to the site before
 * the app opens, and a page is seen whole before `setOffline(true)`, because the reload afterwards
 * has only what was kept until then.
 */
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import type { Locator, Page } from '@playwright/test';
import { labels } from '../demo-site/content/activities/label';
import { resources } from '../demo-site/content/activities/resource';
import { COURSES } from '../demo-site/content/courses';
import { type ActivityFile, getModuleId } from '../demo-site/kit/activities';
import { expect, test } from './kit/test';

/** What `kit/hostile.html` does in the page that shows it. */
declare function attack(targets: { app: string; ownFile: string; otherFolder: string }): Promise<string[]>;

test('A page with a style sheet and a picture looks the same without a connection', async ({ app }) => {
    const { page } = app;
    // The page lies two frames deep. Frame locators are looked up again at each use, so this one
    // still works after the reload.
    const walk = page.frameLocator('core-iframe iframe').frameLocator('iframe');
    const expectWalk = async (): Promise<void> => {
        await expect(walk.getByRole('heading', { name: 'A walk along the water' })).toBeVisible();
        await expect(walk.locator('body')).toHaveCSS('background-color', 'rgb(233, 243, 241)');
        // An image that hasn't loaded, or has failed, can be in the page all the same, but its
        // `naturalWidth` is 0. It is polled because a visible heading doesn't mean that the
        // picture has arrived.
        await expect
            .poll(() => walk.getByRole('img').evaluate((image: HTMLImageElement) => image.naturalWidth))
            .toBeGreaterThan(0);
    };

    await app.openAs('student');
    await page.getByText('Wetland Ecology').first().click();
    await page.getByRole('button', { name: 'Course index' }).click();
    await page.getByRole('button', { name: 'Field day', exact: true }).click();
    await page.getByText('A walk along the water').click();
    await expectWalk();

    await app.setOffline(true);
    await page.reload();
    await expectWalk();
    // The second page is opened here for the first time, already offline, so it must have been
    // stored along with the first.
    await walk.getByRole('link', { name: 'On to the second hide' }).click();
    await expect(walk.getByText('Count the coots')).toBeVisible();
});

test('A page with a picture and a film is whole without a connection', { tag: '@firefox' }, async ({ app }) => {
    const { page } = app;
    const picture = page.getByRole('img', { name: 'A moorhen among reeds' });
    const film = page.locator('video');
    // `currentSrc` is empty until the browser has chosen a source, which is why it is polled below
    // before anything uses it.
    const getSource = (): Promise<string> => film.evaluate((video: HTMLVideoElement) => video.currentSrc);
    const expectWhole = async (): Promise<void> => {
        await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
        await expect.poll(getSource).toContain('/_fs/');
        // `evaluate` waits for the promise of `play()`, so a film that can't be played fails here.
        // The time check after it shows that the film really runs on, and that not just its
        // beginning was read.
        await film.evaluate((video: HTMLVideoElement) => video.play());
        await expect.poll(() => film.evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(0.5);
    };

    await app.openAs('student');
    await page.getByText('Wetland Ecology').first().click();
    await page.getByRole('button', { name: 'Course index' }).click();
    await page.getByRole('button', { name: 'What makes a wetland', exact: true }).click();
    await page.getByText('Three tests for a wetland').first().click();
    await expectWhole();

    await app.setOffline(true);
    await page.reload();
    await expectWhole();
    // The film pauses first, or it would play on past 3 before the time is read and the exact
    // comparison would fail.
    const time = await film.evaluate(async (video: HTMLVideoElement) => {
        video.pause();
        // Seeking is asynchronous. The handler is set before the new time, so that the event can't
        // be missed.
        await new Promise(done => {
            video.onseeked = done;
            video.currentTime = 3;
        });

        return video.currentTime;
    });
    expect(time).toBe(3);

    // Of longer films the browser asks for parts only.
    const parts = await page.evaluate(
        async address => {
            // Runs in the page, so its requests take the same way as those of the film. It puts
            // status, range and the size of the body into one string, which shows whether the
            // headers agree with the bytes that came.
            const ask = async (range: string): Promise<string> => {
                const answer = await fetch(address, { headers: { Range: `bytes=${range}` } });

                return `${answer.status} ${answer.headers.get('Content-Range')}: ${(await answer.blob()).size}`;
            };

            return [await ask('100-199'), await ask('50000-'), await ask('-14'), await ask('90000-')];
        },
        await getSource(),
    );
    // The film has 50414 bytes, numbered 0 to 50413. From 50000 to the end makes 414 bytes, the
    // last 14 begin at 50414 - 14 = 50400, and 90000 lies behind the end, which is answered with
    // 416 and an empty body.
    expect(parts).toEqual([
        '206 bytes 100-199/50414: 100',
        '206 bytes 50000-50413/50414: 414',
        '206 bytes 50400-50413/50414: 14',
        '416 bytes */50414: 0',
    ]);
});

test('Whoever uses the device next opens no file of the account before', { tag: '@firefox' }, async ({ app }) => {
    const { page } = app;
    const picture = page.getByRole('img', { name: 'A moorhen among reeds' });
    const getSource = (): Promise<string> => picture.evaluate((image: HTMLImageElement) => image.currentSrc);
    await app.openAs('student');
    await page.getByText('Wetland Ecology').first().click();
    await page.getByRole('button', { name: 'Course index' }).click();
    await page.getByRole('button', { name: 'What makes a wetland', exact: true }).click();
    await page.getByText('Three tests for a wetland').first().click();
    await expect.poll(getSource).toContain('/_fs/');
    const address = await getSource();
    // A second tab of the same browser context shares its storage with the app. The picture has to
    // show there first, as "Not found" later would otherwise prove nothing.
    const tab = await page.context().newPage();
    await tab.goto(address);
    await expect(tab.getByRole('img')).toBeVisible();

    await app.go('/main/home');
    await page.getByRole('button', { name: 'User account' }).click();
    await page.getByRole('button', { name: 'Log out' }).click();
    // The list of accounts shows their pictures all the same.
    await expect(page.locator('core-login-accounts-list core-user-avatar img')).toBeVisible();
    // Nobody has touched the tab since the picture was shown, so it must have changed by itself on
    // logging out. The `goto` that follows asks for the same address afresh.
    await expect(tab.getByText('Not found')).toBeVisible();
    await tab.goto(address);
    await expect(tab.getByText('Not found')).toBeVisible();

    await page.getByRole('button', { name: 'Add account' }).click();
    await app.fillSignIn('teacher');
    // Now somebody is signed in again, but it is another account, and the address of the first one
    // must stay closed.
    await tab.reload();
    await expect(tab.getByText('Not found')).toBeVisible();
    // The folder above the files must not answer either, or it could give away what is stored.
    await tab.goto(`${new URL(address).origin}/_fs/files`);
    await expect(tab.getByText('Not found')).toBeVisible();
});

test('A page that somebody has put into a course finds nothing of the app', async ({ app, site }) => {
    const { page } = app;
    const content = readFileSync(join(import.meta.dirname, 'kit/hostile.html'), 'utf8');
    // Adds a resource to the site and returns its address in the app. What a caller gives replaces
    // the defaults, so `{}` becomes an `index.html` with the hostile page, and the second file of
    // `several` has the same content under another name and folder.
    const addPages = (...files: Partial<ActivityFile>[]): string => {
        const { id, course } = site.rows(resources).add({
            course: COURSES.wetlands,
            section: 1,
            name: 'A page of somebody',
            files: files.map(file => ({ filename: 'index.html', content: Buffer.from(content), ...file })),
        });

        return `/main/home/mod_resource/${course}/${getModuleId('resource', id)}`;
    };
    const single = addPages({});
    const several = addPages({}, { filepath: '/pages/', filename: 'second.html' });

    const shown = page.frameLocator('core-iframe iframe').frameLocator('iframe').locator('body');
    // Runs `attack` inside the frame that `place` belongs to, where the script of the page has
    // defined it, and returns what it got hold of. An empty list means that it reached nothing.
    const attackFrom = async (place: Locator): Promise<string[]> => {
        await expect(place.getByText('Somebody').first()).toBeVisible();
        // The newest comes first, so `ownFile` is the page opened last and `other` the one before
        // it. At the first call there is just one page, and the folder becomes 'none'. Otherwise
        // `at(-2)` takes the name of the folder, the part of the address before `index.html`.
        const [ownFile, other] = await findPages(page);

        return place.evaluate((_, targets) => attack(targets), {
            app: new URL(page.url()).origin,
            ownFile,
            otherFolder: other?.split('/').at(-2) ?? 'none',
        });
    };

    await app.openAs('student', single);
    expect(await attackFrom(shown)).toEqual([]);
    await page.goto(several);
    expect(await attackFrom(shown)).toEqual([]);
    await shown.getByRole('link').click();
    // Both pages have the same text, so `attackFrom` couldn't tell whether the link has been
    // followed yet. Without this wait it might run in the page that is being left.
    await expect.poll(() => page.frames().at(-1)?.url()).toContain('second.html');
    expect(await attackFrom(shown)).toEqual([]);

    await app.setOffline(true);
    await page.reload();
    expect(await attackFrom(shown)).toEqual([]);

    // Nothing has led the app elsewhere or opened another window. In the app itself the same page would find everything.
    await expect(page.getByRole('heading', { name: 'A page of somebody' })).toBeVisible();
    expect(page.context().pages()).toHaveLength(1);
    // Takes what stands between the first pair of script tags and runs it in the app's own page.
    // This is the counter-check: only because `attack` finds private files there do the empty
    // lists above mean something.
    await page.evaluate(content.split(/<\/?script>/)[1]);
    expect(await attackFrom(page.locator('body'))).toContain('private files');
    // What browsers have refused to pages without an origin counts as their errors.
    app.faults.length = 0;
});

test("A stranger's page can't pose as the app", { tag: '@firefox' }, async ({ app, site }) => {
    const { page } = app;
    const stranger = await startStranger();
    // Pictures can come from an image, the poster of a film or a style, and each of these ways
    // leads here to a page instead. The fourth address is the picture that is too large.
    const text = `
        <img src="${stranger.url}/sign-in.html"><video poster="${stranger.url}/sign-in.png"></video>
        <p style="background: url(${stranger.url}/sign-in.php)">Welcome</p><img src="${stranger.url}/flood.gif">`;
    site.rows(labels).add({ course: COURSES.statistics, section: 0, name: 'Welcome', intro: text });
    // Collects the names of folders and files at every depth below `files`.
    const listFiles = (): Promise<string[]> =>
        page.evaluate(async () => {
            const names: string[] = [];
            const search = async (folder: FileSystemDirectoryHandle): Promise<void> => {
                for await (const [name, entry] of folder as unknown as AsyncIterable<[string, FileSystemHandle]>) {
                    names.push(name);
                    await (entry.kind === 'directory' && search(entry as FileSystemDirectoryHandle));
                }
            };
            await search(await (await navigator.storage.getDirectory()).getDirectoryHandle('files'));

            return names;
        });

    // Its pages aren't stored, and a picture without an end is given up.
    await app.openAs('student', `/main/home/course/${COURSES.statistics}/contents`);
    await expect(page.getByText('Welcome', { exact: true })).toBeVisible();
    // The browser shows each once, and the app tries to keep it.
    await expect.poll(() => stranger.answers, { timeout: 60_000 }).toBeGreaterThanOrEqual(8);
    // Eight closed responses make two for each of the four addresses. That something is not stored
    // can't be waited for, so the app gets time to finish before the names are read.
    await app.untilStored(1000);
    expect((await listFiles()).filter(name => /^(sign-in|flood)/.test(name))).toEqual([]);

    // One that an earlier version has stored does nothing, neither by itself nor in the app.
    const address = await app.storeFile('sign-in.html', SIGN_IN);
    // The wait for the new tab starts together with the call that opens it, so the event can't
    // slip by. `void` keeps `evaluate` from handing back the window object.
    const [tab] = await Promise.all([page.waitForEvent('popup'), page.evaluate(url => void window.open(url), address)]);
    await tab.getByRole('button', { name: 'Sign in' }).click();
    await expect(tab.getByText('No script')).toBeVisible();
    // The form has neither method nor action, so sending it would load its own address again with
    // the password in the query. An unchanged address shows that it wasn't sent.
    expect(tab.url()).toBe(address);
    await tab.close();

    await page.goto(`/main/home/viewer/iframe?title=Riverside&url=${encodeURIComponent(address)}`);
    await expect(page.getByText("The app can't show this address.")).toBeVisible();
    expect(stranger.requests.filter(request => request.includes('password'))).toEqual([]);
    stranger.stop();
});

/**
 * The paragraph tells whether the script has run, as it would then read "Script". The constant
 * stands below the test that uses it, which works because tests run after the whole module has
 * been loaded.
 */
const SIGN_IN = `<!doctype html><p>No script</p><script>document.querySelector('p').textContent = 'Script'</script>
    <form><input name="password" value="secret"><button>Sign in</button></form>`;

/** A server whose pictures are pages, or larger than it says. */
async function startStranger(): Promise<{ url: string; requests: string[]; answers: number; stop(): void }> {
    // The handler writes into `stranger`, which is created further down. No request can come
    // before that, as nobody knows the port yet.
    const server = createServer((request, response) => {
        stranger.requests.push(`${request.method} ${request.url}`);
        // Without this header the browser would keep the content from scripts of the app, and
        // nothing would be stored for that reason alone.
        response.setHeader('Access-Control-Allow-Origin', '*');
        if (request.method === 'HEAD') {
            // Each file claims to have 1000 bytes, also the one that sends 50 times 2 ** 20, or
            // 52,428,800.
            response.setHeader('Content-Length', 1000).end();

            return;
        }

        // 'close' comes after a complete answer and after one that was broken off. HEAD requests
        // have returned before and don't count.
        response.on('close', () => stranger.answers++);
        if (request.url === '/flood.gif') {
            Readable.from(Array(50).fill(Buffer.alloc(2 ** 20, 'GIF89a'))).pipe(response);
        } else {
            response.setHeader('Content-Type', 'image/png').end(SIGN_IN);
        }
    });
    // Port 0 lets the system choose a free one, which `address()` knows only once the server
    // listens.
    await new Promise<void>(done => server.listen(0, '127.0.0.1', done));
    const stranger = {
        url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
        requests: [] as string[],
        /** How many files were sent, or refused on their way. */
        answers: 0,
        stop: () => {
            // `close` by itself waits for connections that are still in use, so these are ended
            // first.
            server.closeAllConnections();
            server.close();
        },
    };

    return stranger;
}

/** Where the app keeps pages of courses, the newest first. */
async function findPages(page: Page): Promise<string[]> {
    // The private file system belongs to the origin of the app, so the search has to run inside
    // its page.
    return page.evaluate(async () => {
        const pages: { address: string; time: number }[] = [];
        const search = async (folder: FileSystemDirectoryHandle, path: string): Promise<void> => {
            for await (const [name, entry] of folder as unknown as AsyncIterable<[string, FileSystemHandle]>) {
                // Each name is encoded by itself, so that a special character in it can't change
                // the path.
                const address = `${path}/${encodeURIComponent(name)}`;
                if (entry.kind === 'directory') {
                    await search(entry as FileSystemDirectoryHandle, address);
                } else if (name === 'index.html') {
                    // Only files called `index.html` count, so `second.html` never appears in the
                    // result.
                    const { lastModified } = await (entry as FileSystemFileHandle).getFile();
                    pages.push({ address, time: lastModified });
                }
            }
        };
        const storage = await navigator.storage.getDirectory();
        await search(await storage.getDirectoryHandle('files'), `${location.origin}/_fs/files`);

        return pages.sort((a, b) => b.time - a.time).map(({ address }) => address);
    });
}
