import assert from 'node:assert/strict';
import { it } from 'node:test';
import { imports } from './imports';

/**
 * Files that import each other in a ring come all or not at all: whoever uses one of them loads all, and a change to one can
 * break any other. The largest that is left is that of stored files. It may shrink, never grow.
 */
const LARGEST_RING = 14;

it('no ring of files that import each other grows', () => {
    const largest = findRings().reduce((a, b) => (b.length > a.length ? b : a), []);

    assert.ok(
        largest.length <= LARGEST_RING,
        `${largest.length} files import each other. Move what they need of each other to a file without imports:\n` +
            largest.sort().join('\n'),
    );
});

/** Groups of files that all reach each other (Tarjan's algorithm). */
function findRings(): string[][] {
    const rings: string[][] = [];
    const numbers = new Map<string, number>();
    const path: string[] = [];

    /** Returns the lowest number on the path that the file leads back to. */
    const visit = (file: string): number => {
        const own = numbers.size;
        numbers.set(file, own);
        path.push(file);

        let lowest = own;
        for (const imported of imports.get(file) ?? []) {
            if (!numbers.has(imported)) {
                lowest = Math.min(lowest, visit(imported));
            } else if (path.includes(imported)) {
                lowest = Math.min(lowest, numbers.get(imported)!);
            }
        }
        if (lowest === own) {
            rings.push(path.splice(path.indexOf(file)));
        }

        return lowest;
    };

    [...imports.keys()].filter(file => !numbers.has(file)).forEach(visit);

    return rings;
}
