/*
 * Runs the wanted benchmarks one group after the other, prints their rows, merges them into the
 * stored table and sets the exit code by their limits. `measureOutside` builds the app and two
 * smaller ones to compare its starts with, while `measureInside` calls functions that a separate
 * build offers in its pages. Both get their browser and servers from `inBrowser`, which also fills
 * the demo site and closes everything afterwards. Chromium and the generated files have to be
 * there before any of this begins.
 */
import { spawnSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright';
import { format } from 'prettier';
import { h5pActivities } from '../demo-site/content/activities/h5pactivity';
import { createPackage } from '../demo-site/content/h5p-packages';
import { createZip } from '../demo-site/kit/zip';
import { measureStarts, type Row } from './bench-starts';
import { APP_FOLDER, build, BUILD_SETTINGS, finishBuild } from './build';
import { findChromium, provideChromium } from './chromium';
import { ROOT } from './files';
import { generate } from './generate';
import { serveApp, type Servers, startServers } from './serve';

/**
 * Measures the benchmarks in Chromium, on optimized code, and keeps the table in `docs/benchmarks.md`. Words in the names
 * of rows choose some of them; the others keep their figures.
 *
 *     npm run bench -- files
 */
const RESULTS = join(ROOT, 'docs/benchmarks.md');

const INTRODUCTION = `# Benchmarks

Written by \`npm run bench\`. Each row compares two things in the same run, and the last column marks rows that were over their limit.

The figures vary between machines and runs. On a second machine, three rows that had been over their limit held, and five others were over by 1 to 17 %. Rows that measure the longest frame vary most, since they move in steps of one frame (0.33). Look into a row when it is over by more than a quarter in two runs on a quiet machine, and don't raise its limit.
`;

const words = process.argv.slice(2);
/**
 * One matching word is enough, and upper and lower case differ.
 */
const isWanted = (name: string): boolean => !words.length || words.some(word => name.includes(word));

/**
 * Both exist in the pages of the `bench` build, not in Node, so they can be called only from
 * functions given to `evaluate`.
 */
declare function startBenchmarks(): Promise<Omit<Row, 'ratio'>[]>;
declare function measure(index: number): Promise<number>;

await provideChromium();
await generate();

/**
 * The start rows are measured as one group or left out together, depending on whether a word
 * occurs in `Start` itself.
 */
const rows = [
    ...(isWanted('Start') ? await measureOutside() : []),
    ...(await inBrowser(buildPart('bench'), measureInside)),
];
const lines = rows.map(row => [row.name, writeRow(row)] as const);
/**
 * A later entry of the map replaces the line of the same name but keeps its place, so new figures
 * appear where the old ones stood and new rows go to the end. Without words the old table isn't
 * read, and rows that no longer exist disappear.
 */
const table = [...new Map([...(words.length ? readTable() : []), ...lines]).values()];

console.log(lines.map(([, line]) => line).join('\n'));
writeFileSync(
    RESULTS,
    await format(
        [INTRODUCTION, '| Ratio | At most | Benchmark | Over its limit |\n|---:|---:|---|---|', ...table].join('\n'),
        { parser: 'markdown' },
    ),
);
// Only rows of this run count, not those kept from the table. A ratio equal to its limit passes.
process.exit(rows.every(({ limit, ratio }) => ratio <= limit) ? 0 : 1);

function writeRow({ name, limit, ratio }: Row): string {
    // A ratio of 1.8 with a limit of 1.5 is over by 20 %. The least that is shown is 1 %, so that
    // a tiny excess doesn't read as none.
    const excess = ratio > limit ? `**by ${Math.max(1, Math.round((ratio / limit - 1) * 100))} %**` : '';

    return `| ${ratio.toFixed(2)} | ${limit} | ${name} | ${excess} |`;
}

/** The rows of the last runs, by their names. */
function readTable(): [name: string, line: string][] {
    // Leaves out the table's heading and the line of dashes below it. A file without a table gives
    // no rows.
    const [, , ...lines] = readFileSync(RESULTS, 'utf8').match(/^\|.*$/gm) ?? [];

    // Each line starts with a bar, so the part before it is empty and the name is part 3, after
    // ratio and limit. A name must not contain a bar itself. Trimming removes the spaces that
    // formatting adds to align the columns.
    return lines.map(line => [line.split('|')[3].trim(), line]);
}

/** Builds what a configuration of the same name describes, and returns its folder. */
function buildPart(name: string): string {
    const { status } = spawnSync('npx', ['ng', 'build', `--configuration=production,${name}`, '--progress=false'], {
        cwd: ROOT,
        env: { ...process.env, ...BUILD_SETTINGS },
        stdio: ['ignore', 'ignore', 'inherit'],
    });
    // The status is null when a signal ended the build, which counts as a failure too.
    if (status !== 0) {
        process.exit(1);
    }

    return join(ROOT, 'dist', name, 'www');
}

async function inBrowser(
    folder: string,
    measure: (browser: Browser, servers: Servers) => Promise<Row[]>,
): Promise<Row[]> {
    const servers = await startServers(folder);
    const browser = await chromium.launch({
        executablePath: findChromium(),
        // Otherwise pages learn their use of memory only roughly, and late.
        args: [...servers.browserArguments, '--enable-precise-memory-info'],
    });

    // Uploads can have any size.
    servers.site.config.maxbytes = String(Number.MAX_SAFE_INTEGER);
    // Anybody may see it, and it has 20 kB.
    servers.site.files.add({
        contextid: 1,
        component: 'course',
        filearea: 'overviewfiles',
        filepath: '/',
        filename: 'benchmark.svg',
        timemodified: 0,
        content: Buffer.from(
            '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><circle r="90"/></svg>'.padEnd(20_000),
        ),
    });

    // A learning package with more in it.
    servers.site.files.first({ filename: 'FIRE.ZIP' })!.content = createZip(
        Object.fromEntries(Array.from({ length: 2000 }, (_, index) => [`${index}.bin`, randomBytes(50_000)])),
    );

    // An interactive content with 30 libraries.
    const { content } = servers.site.rows(h5pActivities).get(1);
    // Libraries that the content has already count towards the 30: with 4 of them, this is 26. It
    // has to be set before the content goes to `createPackage`.
    content.furtherLibraries = 30 - content.libraries.length;
    servers.site.files.first({ component: 'core_h5p', filename: 'content-1.h5p' })!.content = createPackage(content);

    try {
        return await measure(browser, servers);
    } finally {
        await browser.close();
        await servers.stop();
    }
}

async function measureOutside(): Promise<Row[]> {
    await build();
    const emptyStartFolder = buildPart('empty-start');
    await finishBuild(emptyStartFolder);
    const others = {
        emptyApp: await serveApp(0, buildPart('empty-app')),
        emptyStart: await serveApp(0, emptyStartFolder),
    };

    try {
        return await inBrowser(APP_FOLDER, (browser, servers) => measureStarts(browser, servers, others));
    } finally {
        for (const server of Object.values(others)) {
            // `close` only stops new connections and leaves active ones open, so these are ended
            // first.
            server.closeAllConnections();
            server.close();
        }
    }
}

/**
 * Runs the benchmarks of `bench/`, each in a page that has the app's services but no screen, and nothing from those before
 * it.
 */
async function measureInside(browser: Browser): Promise<Row[]> {
    const open = async (): Promise<Page> => {
        const page = await browser.newPage();
        page.on('pageerror', error => console.error(error));
        await page.goto('http://localhost:8100');

        return page;
    };
    // This page serves only to learn the names and limits; the measuring happens in new pages.
    const first = await open();
    const benchmarks = await first.evaluate(() => startBenchmarks());
    await first.close();

    const results: Row[] = [];
    // The index is the place in the whole list, not among the wanted rows, because `measure` finds
    // its benchmark by it.
    for (const [index, row] of benchmarks.entries()) {
        if (isWanted(row.name)) {
            // Tells which one takes long.
            console.log(row.name);
            const page = await open();
            // A new page knows nothing of the calls in the one before, so the benchmarks are
            // started again here before `measure` is called.
            await page.evaluate(() => startBenchmarks());
            results.push({ ...row, ratio: await page.evaluate(position => measure(position), index) });
            await page.close();
        }
    }

    return results;
}
