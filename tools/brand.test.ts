/*
 * Runs drawIcons on a temporary folder that holds only a logo of 400 by 100, then compares the
 * sizes written in the PNG files.
 */
import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { drawIcons } from './brand';

test('A wide logo gives square icons, and keeps its shape on the sign-in page', async context => {
    const folder = mkdtempSync(join(tmpdir(), 'brand-'));
    const images = join(folder, 'assets/img');
    const readSize = (name: string): string => {
        const png = readFileSync(join(images, `${name}.png`));

        // A PNG has 8 bytes of signature and 8 of chunk header before its width and height, each a
        // big-endian number of 4 bytes.
        return `${png.readUInt32BE(16)}x${png.readUInt32BE(20)}`;
    };
    context.after(() => rmSync(folder, { recursive: true }));
    mkdirSync(images, { recursive: true });
    writeFileSync(
        join(images, 'logo.svg'),
        '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 100"><circle cx="200" cy="50" r="50"/></svg>',
    );

    await drawIcons(folder);

    // The sign-in logo keeps 4 to 1: 512 wide gives 128 high.
    assert.deepEqual(
        ['app-icons/small', 'app-icons/large', 'app-icons/round', 'app-icons/apple', 'login_logo'].map(readSize),
        ['192x192', '512x512', '512x512', '180x180', '512x128'],
    );
});
