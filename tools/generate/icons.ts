/*
 * Searches the scripts and templates for icon names, reads the picture of each from the installed
 * package and writes them all as one JSON object, keyed by name.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { findFiles } from '../files';
import type { GeneratedFiles } from '../generate';

const FOLDER = 'node_modules/@fortawesome/fontawesome-free/svgs';

const LIBRARIES: Record<string, string> = { fas: 'solid', far: 'regular', fab: 'brands' };

/** Joins the icons that the code names into one file. Each screen has a dozen, and would ask for each by itself. */
export default function generateIcons(root: string): GeneratedFiles {
    const code = [...findFiles('src', '.ts', root), ...findFiles('src', '.html', root)]
        .filter(path => !path.endsWith('.spec.ts'))
        .map(path => readFileSync(join(root, path), 'utf8'))
        .join('\n');
    // Without a match this is null, which gives an empty set. Sorting keeps the output independent
    // of the order of files.
    const names = [...new Set(code.match(/\bfa[srb]-[\w-]+/g))].sort();
    // "fas-box-open" leads to "solid/box-open.svg". Words that only look like icon names have no
    // such file and drop out.
    const icons = names
        .map(name => ({ name, path: join(root, FOLDER, LIBRARIES[name.slice(0, 3)], `${name.slice(4)}.svg`) }))
        .filter(({ path }) => existsSync(path))
        .map(({ name, path }) => ({ name, picture: readFileSync(path, 'utf8') }));
    // The first icon's comment is kept once for all, and each picture loses its own below.
    const [licence] = /<!--.*?-->/.exec(icons[0]?.picture ?? '') ?? [];

    return {
        'assets/icons.json': JSON.stringify({
            licence,
            ...Object.fromEntries(icons.map(({ name, picture }) => [name, picture.replace(/<!--.*?-->/, '')])),
        }),
    };
}
