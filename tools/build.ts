import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { cpSync, existsSync, readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { brandApp } from './brand';
import { checkConfiguration, readConfiguration } from './configuration';
import { findFiles, ROOT } from './files';
import { generate } from './generate';
import { joinStartScripts } from './join-scripts';
import { writePacks } from './pack';
import { keepMathJaxOutOfFrames, protectPage } from './policy';
import { preloadFirstPage } from './preload';

export const APP_FOLDER = join(ROOT, 'dist/app/www');

/** What the second address of the app serves. Only its `app-origin.js` depends on the configuration. */
export const FRAMES_FOLDER = join(ROOT, 'src/core/features/emulator/frames-origin');

/** Names all files of the build, so that the service worker can keep them for times without a connection. */
export const FILE_LIST = 'app-files.json';

/** What the built app is made of. */
const SOURCES = [
    'src',
    'angular.json',
    'generated/assets',
    'generated/start.ts',
    'generated/features.ts',
    'generated/initializers.ts',
];
const SETTINGS = [
    'tools/accent.ts',
    'tools/brand.ts',
    'tools/build.ts',
    'tools/join-scripts.ts',
    'tools/pack.ts',
    'tools/policy.ts',
    'tools/preload.ts',
    'package-lock.json',
    'tsconfig.json',
    'tsconfig.app.json',
    'tsconfig.worker.json',
];

/** Joins the hundreds of pieces that the bundler makes. The app starts in half the time. */
export const BUILD_SETTINGS = { NG_BUILD_OPTIMIZE_CHUNKS: '1' };

/** Builds the app for production, unless the last build is newer than everything it is made of. */
export async function build(): Promise<void> {
    checkConfiguration();
    await generate();

    if (isFresh()) {
        return;
    }

    const start = new Date();
    console.log('Building the app. This takes a minute or two.');

    const { status, stdout, stderr } = spawnSync('npx', ['ng', 'build', '--progress=false'], {
        cwd: ROOT,
        encoding: 'utf8',
        env: { ...process.env, ...BUILD_SETTINGS },
        maxBuffer: 2 ** 28,
    });

    // A quiet build is a good build.
    if (status !== 0 || stderr.includes('WARNING')) {
        console.error(stdout + stderr);
    }
    if (status !== 0) {
        throw new Error('The app could not be built.');
    }

    await finishBuild(APP_FOLDER);
    writeFrames(join(APP_FOLDER, '../frames'));
    // Tells the check of a server what the build was made for.
    cpSync(join(ROOT, 'src/assets/config.json'), join(APP_FOLDER, '../config.json'));
    utimesSync(join(APP_FOLDER, FILE_LIST), start, start);
}

function writeFrames(folder: string): void {
    cpSync(FRAMES_FOLDER, folder, { recursive: true });

    const path = join(folder, 'app-origin.js');
    const script = readFileSync(path, 'utf8');
    writeFileSync(path, script.replace(/'http.+'/, `'${readConfiguration().apporigin}'`));
}

/** Adds what the bundler doesn't know of: what to load early, what may run, and the list of files. */
export async function finishBuild(folder: string): Promise<void> {
    await brandApp(folder, readConfiguration());
    await joinStartScripts(folder);
    preloadFirstPage(folder);
    protectPage(folder);
    keepMathJaxOutOfFrames(folder);

    const files = listFiles(folder);
    writePacks(folder, files);
    writeFileSync(join(folder, FILE_LIST), JSON.stringify(files));
}

/**
 * Each file with its digest, such as "/index.html?sha256-…". Of the thousands of icons only those that the code names:
 * sites can ask for all others.
 */
function listFiles(folder: string): string[] {
    const code = ['.ts', '.html', '.scss']
        .flatMap(ending => findFiles('src', ending))
        .map(path => readFileSync(join(ROOT, path), 'utf8'))
        .join('\n');
    const names = new Set(code.match(/[\w-]+/g));

    return findFiles('.', '', folder)
        .map(path => `/${path}`)
        .filter(path => {
            const [, library, icon] = /^\/(svg|assets\/fonts\/font-awesome\/\w+)\/(.+)\.svg$/.exec(path) ?? [];

            return !icon || names.has(library === 'svg' ? icon : `fa${library.split('/')[3][0]}-${icon}`);
        })
        .map(path => {
            const content = readFileSync(join(folder, path));

            return `${path}?sha256-${createHash('sha256').update(content).digest('base64')}`;
        });
}

/** Folders count too: theirs is the only date that tells of a deleted file. */
function isFresh(): boolean {
    const fileList = join(APP_FOLDER, FILE_LIST);
    if (!existsSync(fileList)) {
        return false;
    }

    const built = statSync(fileList).mtimeMs;
    const isOlder = (path: string): boolean =>
        statSync(path).mtimeMs < built &&
        (!statSync(path).isDirectory() || readdirSync(path).every(name => isOlder(join(path, name))));

    return [...SOURCES, ...SETTINGS].every(path => isOlder(join(ROOT, path)));
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
    await build();
}
