import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { rollup } from 'rollup';
import { FOR_ACCOUNTS, FOR_NEWCOMERS } from './preload';
import { findScripts, readScripts } from './scripts';

/** The script that registers what only people with an account need. */
const FEATURES = /export\{[^}]*\bfeatures\b/;

/**
 * Makes one script of the many that everybody with an account needs first: each file costs a phone more than what is in it.
 * What newcomers need stays apart, so that their first page stays small.
 */
export async function joinStartScripts(folder: string): Promise<void> {
    const scripts = readScripts(folder);
    const main = [...scripts.keys()].find(name => name.startsWith('main-')) ?? '';
    const newcomers = findScripts(scripts, FOR_NEWCOMERS);
    const joined = findScripts(scripts, [FEATURES, ...FOR_ACCOUNTS]);
    newcomers.forEach(name => joined.delete(name));

    const bundle = await rollup({
        input: join(folder, main),
        // Their names say nothing any more, and the builder has dropped what nobody uses.
        treeshake: false,
        external: id => !/^[./]/.test(id),
    });

    const { output } = await bundle.generate({
        entryFileNames: 'main-[hash].js',
        chunkFileNames: 'chunk-[hash].js',
        compact: true,
        hoistTransitiveImports: false,
        manualChunks: path => (joined.has(path.slice(folder.length + 1)) ? 'accounts' : undefined),
        onlyExplicitManualChunks: true,
    });

    scripts.forEach((_, name) => rmSync(join(folder, name)));
    for (const file of output) {
        writeFileSync(join(folder, file.fileName), file.type === 'chunk' ? file.code : file.source);
    }

    const page = join(folder, 'index.html');
    writeFileSync(page, readFileSync(page, 'utf8').replaceAll(main, output[0].fileName));
}
