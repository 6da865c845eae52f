import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { brotliCompressSync } from 'node:zlib';
import type { Browser, BrowserContext, Page, Response } from 'playwright';
import { App } from '../e2e/kit/app';
import type { Servers } from './serve';

const ROUNDS = 9;

/** Milliseconds. */
const SETTLING_TIME = 1500;

export interface Row {
    name: string;
    limit: number;
    ratio: number;
}

/** What the app offers in the browser's console. */
declare const dbProvider: { getDB(name: string): { insertRecords(table: string, rows: object[]): Promise<unknown> } };
declare const configProvider: { get(name: string): Promise<string> };

/** How much slower a cheap phone is than this machine. */
const SLOWDOWN = 6;

/** What can be seen at the moments that people wait for, and the name of the time when it could. */
const MOMENTS = {
    firstPageTime: 'ion-router-outlet > .ion-page:not(.ion-page-invisible)',
    firstCourseTime: '.ion-page:not(.ion-page-invisible) core-courses-course-list-item h2',
};
type Moment = keyof typeof MOMENTS;

const WATCH = Object.entries(MOMENTS)
    .map(
        ([name, selector]) => `(function look() {
            if (document.querySelector('${selector}')) {
                window.${name} = performance.now();
            } else {
                requestAnimationFrame(look);
            }
        })()`,
    )
    .join(';');

/** How long the app takes to its first page. What is compared starts in turns, each in a browser that knows it already. */
export async function measureStarts(
    browser: Browser,
    servers: Servers,
    { emptyApp, emptyStart }: Record<'emptyApp' | 'emptyStart', Server>,
): Promise<Row[]> {
    const open = async (): Promise<BrowserContext> => {
        const context = await browser.newContext({ baseURL: 'http://localhost:8100' });
        await context.addInitScript(WATCH);

        return context;
    };

    const newcomer = await open();
    const other = await open();
    const scriptSize = await measureScripts(newcomer);
    const [toSignIn, toEmptyPage, toEmptyApp] = await compareStarts(
        () => start(newcomer, '/'),
        ...[emptyStart, emptyApp].map(server => () => start(other, getUrl(server))),
    );

    const light = await open();
    const heavy = await open();
    await signIn(light, servers);
    await signIn(heavy, servers);
    const [withFiles, withoutFiles] = await compareStarts(
        () => start(heavy, '/', { prepareNext: fillPool }),
        () => start(light, '/'),
    );

    const emptyAppUrl = getUrl(emptyApp);
    const [slowToCourse, slowToEmptyApp] = await compareStarts(
        () => start(light, '/', { moment: 'firstCourseTime', slowdown: SLOWDOWN }),
        () => start(other, emptyAppUrl, { slowdown: SLOWDOWN }),
    );

    return [
        {
            name: 'Start to the first page: the app / the same with an empty page',
            limit: 1.5,
            ratio: toSignIn / toEmptyPage,
        },
        {
            name: 'Start to the first page: the app / an empty page and nothing else',
            limit: 3,
            ratio: toSignIn / toEmptyApp,
        },
        {
            name: 'Start of an account to its first course, on a slow phone / an empty page and nothing else',
            limit: 6,
            ratio: slowToCourse / slowToEmptyApp,
        },
        {
            name: 'Scripts that the start of an account loads up to its first course / 40',
            limit: 1,
            ratio: (await countScripts(light)) / 40,
        },
        { name: 'Compressed script before the first page / 300 kB', limit: 1, ratio: scriptSize / 300_000 },
        {
            name: 'Start with 2,000 stored files and 50 that wait: what it takes longer than without any / 100 ms',
            limit: 1,
            ratio: Math.max(0, withFiles - withoutFiles) / 100,
        },
    ];
}

/** The middle times of two kinds of starts. The first round warms up. */
async function compareStarts(...starts: (() => Promise<number>)[]): Promise<number[]> {
    const times: number[][] = starts.map(() => []);

    for (let round = 0; round <= ROUNDS; round++) {
        for (const [index, run] of starts.entries()) {
            const time = await run();
            if (round) {
                times[index].push(time);
            }
        }
    }

    return times.map(ofOne => ofOne.sort((a, b) => a - b)[Math.floor(ROUNDS / 2)]);
}

const getUrl = (server: Server): string => `http://localhost:${(server.address() as AddressInfo).port}`;

interface StartOptions {
    moment?: Moment;
    slowdown?: number;
    prepareNext?: (page: Page) => Promise<void>;
}

/** Resolves with the milliseconds until a new window shows what is waited for. */
async function start(
    context: BrowserContext,
    url: string,
    { moment = 'firstPageTime', slowdown = 1, prepareNext }: StartOptions = {},
): Promise<number> {
    const page = await context.newPage();
    const session = await context.newCDPSession(page);
    await session.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
    await page.goto(url);
    // Asked earlier, the test driver's own code would run in the middle of the start. The app goes on for a moment after
    // its first page, too, and the next start must not pay for it.
    await page.waitForTimeout(SETTLING_TIME * Math.sqrt(slowdown));
    const time = await getTime(page, moment);
    await prepareNext?.(page);
    await page.close();

    return time;
}

async function getTime(page: Page, moment: Moment): Promise<number> {
    const time = await page.waitForFunction(name => (window as Partial<Record<Moment, number>>)[name], moment, {
        timeout: 120_000,
    });

    return Number(await time.jsonValue());
}

async function countScripts(context: BrowserContext): Promise<number> {
    const page = await context.newPage();
    await page.goto('/');
    const time = await getTime(page, 'firstCourseTime');
    const count = await page.evaluate(
        end =>
            performance
                .getEntriesByType('resource')
                .filter(({ name, startTime }) => name.endsWith('.js') && startTime < end).length,
        time,
    );
    await page.close();

    return count;
}

/** Compressed bytes of all scripts that a first visit loads up to its first page. */
async function measureScripts(context: BrowserContext): Promise<number> {
    const scripts: Response[] = [];
    const note = (response: Response): void => {
        if (response.request().resourceType() === 'script') {
            scripts.push(response);
        }
    };
    const page = await context.newPage();

    context.on('response', note);
    await page.goto('/');
    const time = await getTime(page, 'firstPageTime');
    context.off('response', note);
    const end = time + (await page.evaluate(() => performance.timeOrigin));
    // The test driver hears of the first page late, and the app goes on meanwhile.
    const before = scripts.filter(script => script.request().timing().startTime < end);
    const sizes = (await Promise.all(before.map(script => script.body()))).map(
        script => brotliCompressSync(script).length,
    );
    await page.close();

    return sizes.reduce((sum, size) => sum + size, 0);
}

async function signIn(context: BrowserContext, servers: Servers): Promise<void> {
    const page = await context.newPage();
    const app = new App(page, servers);
    await app.configure();
    await app.signIn();
    await page.waitForTimeout(SETTLING_TIME);
    await page.close();
}

/** Gives the account 2,000 files, and 50 more that wait. */
async function fillPool(page: Page): Promise<void> {
    const siteId = await page.evaluate(() => configProvider.get('current_site_id'));
    const makeRows = (count: number, more: object): object[] =>
        Array.from({ length: count }, (_, index) => ({
            fileId: `benchmark_${index}`,
            url: `http://localhost:8101/webservice/pluginfile.php/1/course/overviewfiles/benchmark.svg?file=${index}`,
            revision: 0,
            timemodified: 0,
            isexternalfile: 0,
            ...more,
        }));
    const tables = [
        [`Site-${siteId}`, 'file_pool_files', makeRows(2000, { stale: 0, path: 'benchmark', extension: 'svg' })],
        ['RiraroDazuzu', 'file_pool_queue', makeRows(50, { siteId, added: Date.now(), priority: 0, links: '[]' })],
    ] as const;

    for (const table of tables) {
        await page.evaluate(([database, name, rows]) => dbProvider.getDB(database).insertRecords(name, rows), table);
    }
}
