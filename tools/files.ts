import { existsSync, readdirSync } from 'node:fs';
import { join, relative, sep } from 'node:path';

export const ROOT = join(import.meta.dirname, '..');

/** Files under a folder whose names end so, as paths from the root with "/", in an order that no disk changes. */
export function findFiles(folder: string, ending: string, root = ROOT): string[] {
    if (!existsSync(join(root, folder))) {
        return [];
    }

    return readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
        .filter(entry => entry.isFile())
        .map(entry => relative(root, join(entry.parentPath, entry.name)).split(sep).join('/'))
        .filter(path => path.endsWith(ending))
        .sort();
}

export function toImportPath(path: string): string {
    return path.replace(/^src\/(core|addons)\//, '@$1/').replace(/\.ts$/, '');
}
