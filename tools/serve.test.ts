/*
 * Starts the server on an empty temporary folder and asks for the file list twice, before and
 * after the list exists, to see what browsers would be told to keep.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { serveApp } from './serve';

test('Browsers are told to keep the chosen files of a build, and nothing of one without a list', async t => {
    const folder = mkdtempSync(join(tmpdir(), 'serve-'));
    const server = await serveApp(0, folder, file => file.startsWith('/a'));
    const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/app-files.json`;
    // Connections go first, since those that fetch keeps alive could hold up the closing.
    t.after(() => {
        server.closeAllConnections();
        server.close();
        rmSync(folder, { recursive: true });
    });

    assert.equal((await fetch(address)).status, 404);

    // Written while the server runs: it reads the list at each request.
    writeFileSync(join(folder, 'app-files.json'), '["/a.js","/b.js"]');
    assert.deepEqual(await (await fetch(address)).json(), ['/a.js']);
});
