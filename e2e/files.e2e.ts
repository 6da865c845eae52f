import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from '@playwright/test';
import { resources } from '../demo-site/content/activities/resource';
import { COURSES } from '../demo-site/content/courses';
import { type ActivityFile, getModuleId } from '../demo-site/kit/activities';
import { expect, test } from './kit/test';

/** What `kit/hostile.html` does in the page that shows it. */
declare function attack(targets: { app: string; ownFile: string; otherFolder: string }): Promise<string[]>;

test('A page with a style sheet and a picture looks the same without a connection', async ({ app }) => {
    const { page } = app;
    const walk = page.frameLocator('core-iframe iframe').frameLocator('iframe');
    const expectWalk = async (): Promise<void> => {
        await expect(walk.getByRole('heading', { name: 'A walk along the water' })).toBeVisible();
        await expect(walk.locator('body')).toHaveCSS('background-color', 'rgb(233, 243, 241)');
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
    await walk.getByRole('link', { name: 'On to the second hide' }).click();
    await expect(walk.getByText('Count the coots')).toBeVisible();
});

test('A page with a picture and a film is whole without a connection', { tag: '@firefox' }, async ({ app }) => {
    const { page } = app;
    const picture = page.getByRole('img', { name: 'A moorhen among reeds' });
    const film = page.locator('video');
    const getSource = (): Promise<string> => film.evaluate((video: HTMLVideoElement) => video.currentSrc);
    const expectWhole = async (): Promise<void> => {
        await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
        await expect.poll(getSource).toContain('/_fs/');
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
    const time = await film.evaluate(async (video: HTMLVideoElement) => {
        video.pause();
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
            const ask = async (range: string): Promise<string> => {
                const answer = await fetch(address, { headers: { Range: `bytes=${range}` } });

                return `${answer.status} ${answer.headers.get('Content-Range')}: ${(await answer.blob()).size}`;
            };

            return [await ask('100-199'), await ask('50000-'), await ask('-14'), await ask('90000-')];
        },
        await getSource(),
    );
    expect(parts).toEqual([
        '206 bytes 100-199/50414: 100',
        '206 bytes 50000-50413/50414: 414',
        '206 bytes 50400-50413/50414: 14',
        '416 bytes */50414: 0',
    ]);
});

test('A page that somebody has put into a course finds nothing of the app', async ({ app, site }) => {
    const { page } = app;
    const content = readFileSync(join(import.meta.dirname, 'kit/hostile.html'), 'utf8');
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
    const attackFrom = async (place: Locator): Promise<string[]> => {
        await expect(place.getByText('Somebody').first()).toBeVisible();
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
    await expect.poll(() => page.frames().at(-1)?.url()).toContain('second.html');
    expect(await attackFrom(shown)).toEqual([]);

    const [tab] = await Promise.all([
        page.waitForEvent('popup'),
        page.evaluate(address => void window.open(address), (await findPages(page))[0]),
    ]);
    expect(await attackFrom(tab.locator('body'))).toEqual([]);
    await tab.close();

    await app.setOffline(true);
    await page.reload();
    expect(await attackFrom(shown)).toEqual([]);

    // Nothing has led the app elsewhere or opened another window. In the app itself the same page would find everything.
    await expect(page.getByRole('heading', { name: 'A page of somebody' })).toBeVisible();
    expect(page.context().pages()).toHaveLength(1);
    await page.evaluate(content.split(/<\/?script>/)[1]);
    expect(await attackFrom(page.locator('body'))).toContain('private files');
    // What browsers have refused to pages without an origin counts as their errors.
    app.faults.length = 0;
});

/** Where the app keeps pages of courses, the newest first. */
async function findPages(page: Page): Promise<string[]> {
    return page.evaluate(async () => {
        const pages: { address: string; time: number }[] = [];
        const search = async (folder: FileSystemDirectoryHandle, path: string): Promise<void> => {
            for await (const [name, entry] of folder as unknown as AsyncIterable<[string, FileSystemHandle]>) {
                const address = `${path}/${encodeURIComponent(name)}`;
                if (entry.kind === 'directory') {
                    await search(entry as FileSystemDirectoryHandle, address);
                } else if (name === 'index.html') {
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
