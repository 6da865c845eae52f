import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { rollup } from 'rollup';
import { FOR_ACCOUNTS, FOR_NEWCOMERS } from './preload';
import { findDoor, findScripts, readScripts } from './scripts';

const exports = (name: string): RegExp => new RegExp(`export\\{[^}]*\\b${name}\\b`);

/** What Ionic loads at each start, piece by piece. */
const FOR_EVERYBODY = [
    'createSwipeBackGesture',
    'startFocusVisible',
    'startHardwareBackButton',
    'startKeyboardAssist',
    'startTapClick',
].map(exports);

/** What registers all that only people with an account need, and the way to their first page. */
const REGISTRATIONS = ['features', 'CoreCoursesDashboardLazyModule'].map(exports);

/**
 * Makes one script of the many that everybody with an account needs first, and one of those for newcomers: each file costs a
 * phone more than what is in it. What both need comes with the app's own.
 */
export async function joinStartScripts(folder: string): Promise<void> {
    const scripts = readScripts(folder);
    const main = [...scripts.keys()].find(name => name.startsWith('main-')) ?? '';
    const early = findScripts(scripts, FOR_EVERYBODY).add(main);
    const newcomers = findScripts(scripts, FOR_NEWCOMERS);
    const accounts = findScripts(scripts, [...REGISTRATIONS, ...FOR_ACCOUNTS]);

    const getGroup = (name: string): string | undefined => {
        // The bundler gives a script that is imported in two ways a door: a second file, which only leads to it.
        const script = findDoor(scripts.get(name)) ?? name;
        const isForNewcomers = newcomers.has(script);
        const isForAccounts = accounts.has(script);

        if (early.has(script) || (isForNewcomers && isForAccounts)) {
            return 'main';
        }

        return isForNewcomers ? 'newcomers' : isForAccounts ? 'accounts' : script;
    };

    const bundle = await rollup({
        input: join(folder, main),
        // Their names say nothing any more, and the builder has dropped what nobody uses.
        treeshake: false,
        preserveEntrySignatures: false,
        external: id => !/^[./]/.test(id),
    });

    const { output } = await bundle.generate({
        entryFileNames: 'main-[hash].js',
        chunkFileNames: 'chunk-[hash].js',
        compact: true,
        hoistTransitiveImports: false,
        manualChunks: path => getGroup(path.slice(folder.length + 1)),
        onlyExplicitManualChunks: true,
    });

    scripts.forEach((_, name) => rmSync(join(folder, name)));
    for (const file of output) {
        writeFileSync(join(folder, file.fileName), file.type === 'chunk' ? file.code : file.source);
    }

    const page = join(folder, 'index.html');
    writeFileSync(page, readFileSync(page, 'utf8').replaceAll(main, output[0].fileName));
}
