/*
 * Searches the style sheets of the core and the add-ons line by line for values written out by
 * hand, and fails with a list of them.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { it } from 'node:test';
import { findFiles, ROOT } from '../files';

/** Sizes that `src/theme/_tokens.scss` has names for, and colours other than shades of black and white. */
const OWN_VALUE = /(?<![\w.-])(4|8|16|24|32|44|48)px|#(?!fff\b|000\b)[\da-f]{3,8}\b|rgba?\((?!0 0 0|255 255 255|var)/;

it('components take colours and sizes from the tokens', () => {
    // "gap: 16px" is listed, "116px" and "1.5px" aren't. A line counts once, however many values
    // it has.
    const found = ['src/core', 'src/addons']
        .flatMap(folder => findFiles(folder, '.scss'))
        .flatMap(file =>
            readFileSync(join(ROOT, file), 'utf8')
                .split('\n')
                .flatMap((line, index) => (OWN_VALUE.test(line) ? [`${file}:${index + 1} ${line.trim()}`] : [])),
        );

    assert.deepEqual(found, []);
});
