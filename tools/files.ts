import { existsSync, readdirSync } from 'node:fs';
import { join, sep } from 'node:path';

export const ROOT = join(import.meta.dirname, '..');

/** Files under a folder whose names end so, as paths from the root with "/", in an order that no disk changes. */
export function findFiles(folder: string, ending: string, root = ROOT): string[] {
    if (!existsSync(join(root, folder))) {
        return [];
    }

    return readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
        .filter(path => path.endsWith(ending))
        .map(path => `${folder}/${path.split(sep).join('/')}`)
        .sort();
}

export function toImportPath(path: string): string {
    return path.replace(/^src\/(core|addons)\//, '@$1/').replace(/\.ts$/, '');
}
