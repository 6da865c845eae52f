import assert from 'node:assert/strict';
import { statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { it } from 'node:test';
import { ROOT } from '../files';
import { imports } from './imports';

/**
 * Most that an add-on may bring to the start of every account, in bytes of source. Handlers and tables fit in. What they need
 * when they are used, such as the feature's services, they load then, with `import()`.
 */
const LIMIT = 32_000;

it('no add-on brings more than its handlers to the start', () => {
    const heavy = [...imports.keys()]
        .filter(file => /^src\/addons\/.*\.feature\.ts$/.test(file))
        .map(file => {
            const files = [...findLoaded(file)].filter(loaded => loaded.startsWith(`${dirname(file)}/`));
            const sizes = files.map(loaded => statSync(join(ROOT, loaded)).size);

            return { file, size: sizes.reduce((sum, size) => sum + size, 0), files };
        })
        .filter(({ size }) => size > LIMIT)
        .map(({ file, size, files }) => `${file} brings ${size} bytes:\n    ${files.join('\n    ')}`);

    assert.deepEqual(heavy, []);
});

function findLoaded(file: string, found = new Set<string>()): Set<string> {
    if (!found.has(file)) {
        found.add(file);
        imports.get(file)?.forEach(imported => findLoaded(imported, found));
    }

    return found;
}
