/*
 * Reads every source file once, when this module is first imported, and maps it to the existing
 * files that its static imports and re-exports name.
 */
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join, posix } from 'node:path';
import { findFiles, ROOT } from '../files';

/** The app's files, each with those that it can't load without. */
export const imports = new Map(
    findFiles('src', '.ts')
        .filter(file => !/\.(spec|d)\.ts$|^src\/testing\//.test(file))
        .map(file => [file, readImports(file)]),
);

function readImports(file: string): string[] {
    const code = readFileSync(join(ROOT, file), 'utf8');
    // Names may span lines, and `import './x';` matches with none. An `import()` doesn't match, as
    // it loads later.
    const statements = code.matchAll(/^(?:import|export) (?!type )([^'";]*?)\s?(?:from )?'([^']+)';$/gm);

    // A list of nothing but `type` names vanishes when compiled. Packages fall out at the end,
    // having no such file under the root.
    return [...statements]
        .filter(([, names]) => !/^\{(\s*type [^,}]+,?)+\s*\}$/.test(names))
        .map(([, , source]) =>
            source.startsWith('.') ? posix.join(dirname(file), source) : source.replace(/^@(core|addons)\//, 'src/$1/'),
        )
        .map(path => `${path}.ts`)
        .filter(path => existsSync(join(ROOT, path)));
}
