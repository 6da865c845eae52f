/*
 * Copies what the app has stored in one browser into another, so that a person can start there as
 * already known. `readDevice` gathers the local storage, the private file system and the secrets
 * in IndexedDB into plain strings, and `writeDevice` puts them back. In between, `keepDevices` and
 * `findDevice` hold them in a JSON file. `letReadSecrets` has to be called before the app makes
 * its key, or `readDevice` can't export it.
 */
import type { Page } from '@playwright/test';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { ROOT } from '../../tools/files';

/** What the app has left on a device. */
export interface Device {
    /** The entries of the browser's simple storage. */
    settings: Record<string, string>;
    /** Its private files by their paths, the databases among them: packed, and written in Base64. */
    files: Record<string, string>;
    /** The encrypted secrets by their names, and their key. */
    secrets: Record<string, Record<'iv' | 'data', string>>;
    /**
     * The raw key, packed and in Base64 like the files. Without it the encrypted values would be
     * useless on another device.
     */
    secretKey: string;
}

export const KNOWN_USERS = ['student', 'teacher'] as const;

/** Who has a device on which they have signed in before. */
export type KnownUser = (typeof KNOWN_USERS)[number];

const RESULTS = join(ROOT, 'test-results');
const DEVICES = join(RESULTS, 'devices.json');

/** One of the app's own addresses at which it doesn't run, so that its storage can be read and written. */
const CALM_PLACE = '/file-answers.js';

/**
 * Replaces the whole file, so the devices of all known users have to be passed together.
 */
export function keepDevices(devices: Record<KnownUser, Device>): void {
    mkdirSync(RESULTS, { recursive: true });
    writeFileSync(DEVICES, JSON.stringify(devices));
}

/**
 * Reads the file anew at each call and throws when `keepDevices` hasn't written it yet.
 */
export function findDevice(username: KnownUser): Device {
    return JSON.parse(readFileSync(DEVICES, 'utf8'))[username];
}

/** Before the app opens: lets `readDevice()` read the key of its secrets, which the app itself never can. */
export async function letReadSecrets(page: Page): Promise<void> {
    // Playwright runs this ahead of the page's own scripts in each new document, so the app meets
    // the changed function from the start.
    await page.addInitScript(() => {
        const { subtle } = crypto;
        // Bound to `subtle`, because the browser's function throws when it is called without its
        // object.
        const generateKey = subtle.generateKey.bind(subtle) as (...args: unknown[]) => Promise<CryptoKey>;

        // The second argument says whether a key may be exported. What the app asks for is dropped
        // and `true` is passed on. Keys made earlier stay as they are.
        subtle.generateKey = ((algorithm: unknown, _: boolean, uses: unknown) =>
            generateKey(algorithm, true, uses)) as typeof subtle.generateKey;
    });
}

/** Ends the app, and reads what it has left. */
export async function readDevice(page: Page): Promise<Device> {
    await page.goto(CALM_PLACE);

    // The function is sent to the browser as text, so its helpers have to stand inside it, and
    // what it returns has to survive the way back. Hence strings instead of bytes.
    return page.evaluate(async () => {
        // Packs with gzip, then turns each byte into one character for `btoa`, which takes none
        // above 255. Packed data starts with the bytes 31, 139 and 8, which become 'H4sI'.
        const write = async (data: BufferSource | Blob): Promise<string> => {
            const packed = new Blob([data as BlobPart]).stream().pipeThrough(new CompressionStream('gzip'));
            const bytes = new Uint8Array(await new Response(packed).arrayBuffer());

            return btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''));
        };
        const files: Record<string, string> = {};
        // `path` is empty or ends in a slash: file 'b' in folder 'a' is kept as 'a/b'. Folders
        // without files leave no trace.
        const readFolder = async (folder: FileSystemDirectoryHandle, path: string): Promise<void> => {
            for await (const [name, handle] of folder.entries()) {
                if (handle instanceof FileSystemFileHandle) {
                    files[path + name] = await write(await handle.getFile());
                } else {
                    await readFolder(handle as FileSystemDirectoryHandle, `${path}${name}/`);
                }
            }
        };
        await readFolder(await navigator.storage.getDirectory(), '');

        // Opened without a version, it takes the database as it is. The app has to have made it
        // before, or the stores read below won't exist.
        const database = await new Promise<IDBDatabase>((done, fail) => {
            const request = indexedDB.open('SecureStore');
            request.onsuccess = () => done(request.result);
            request.onerror = () => fail(request.error);
        });
        const read = <T>(store: string, request: (store: IDBObjectStore) => IDBRequest<T>): Promise<T> =>
            new Promise(done => {
                const reading = request(database.transaction(store).objectStore(store));
                reading.onsuccess = () => done(reading.result);
            });
        const key = await read<CryptoKey>('keys', keys => keys.get('main'));
        // Keys and values are read separately, but IndexedDB returns both in the order of the
        // keys, so the same index belongs to the same secret.
        const names = await read('values', values => values.getAllKeys());
        const values = await read<{ iv: Uint8Array; data: ArrayBuffer }[]>('values', store => store.getAll());
        const secrets = await Promise.all(
            values.map(async ({ iv, data }, index) => [
                names[index],
                { iv: await write(iv as BufferSource), data: await write(data) },
            ]),
        );

        // The export succeeds just for a key that was made extractable, which is the work of
        // `letReadSecrets`.
        return {
            settings: { ...localStorage },
            files,
            secrets: Object.fromEntries(secrets),
            secretKey: await write(await crypto.subtle.exportKey('raw', key)),
        };
    });
}

/** Makes a device that knows nothing of the app one that has used it. */
export async function writeDevice(page: Page, device: Device): Promise<void> {
    // Done before the app first runs there, so that it finds the storage filled and doesn't begin
    // with its own.
    await page.goto(CALM_PLACE);
    await page.evaluate(async ({ settings, files, secrets, secretKey }) => {
        // Undoes `write` of `readDevice`: from Base64 to bytes, then unpacked.
        const read = async (text: string): Promise<Uint8Array<ArrayBuffer>> => {
            const bytes = Uint8Array.from(atob(text), letter => letter.charCodeAt(0));
            const data = new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'));

            return new Uint8Array(await new Response(data).arrayBuffer());
        };
        // For 'a/b/c' the folders 'a' and 'b' are made where needed, and 'c' is the file. The
        // content takes its place when the stream is closed.
        const writeFile = async (path: string, text: string): Promise<void> => {
            const folders = path.split('/');
            const name = folders.pop()!;
            let folder = await navigator.storage.getDirectory();
            for (const part of folders) {
                folder = await folder.getDirectoryHandle(part, { create: true });
            }
            const file = await (await folder.getFileHandle(name, { create: true })).createWritable();
            await file.write(await read(text));
            await file.close();
        };
        const writeSecrets = async (): Promise<void> => {
            // `false` makes the key one that can't be exported, so on this device the app can
            // encrypt and decrypt with it but not read it.
            const key = await crypto.subtle.importKey('raw', await read(secretKey), 'AES-GCM', false, [
                'encrypt',
                'decrypt',
            ]);
            // All unpacking is done before the database opens. An IndexedDB transaction ends by
            // itself while other work is awaited, so the upgrade below has to find its values
            // ready.
            const values = await Promise.all(
                Object.entries(secrets).map(async ([name, { iv, data }]) => ({
                    name,
                    value: { iv: await read(iv), data: (await read(data)).buffer },
                })),
            );

            await new Promise<void>((done, fail) => {
                const request = indexedDB.open('SecureStore', 1);
                // Runs when the database doesn't exist yet, which is why the device has to be new.
                // The stores, the key 'main' and the names match what `readDevice` reads.
                request.onupgradeneeded = () => {
                    request.result.createObjectStore('keys').add(key, 'main');
                    const store = request.result.createObjectStore('values');
                    values.forEach(({ name, value }) => store.add(value, name));
                };
                // Comes after the upgrade is complete. The connection is closed so that it can't
                // hold up a later upgrade by the app.
                request.onsuccess = () => {
                    request.result.close();
                    done();
                };
                request.onerror = () => fail(request.error);
            });
        };

        Object.entries(settings).forEach(([key, value]) => localStorage.setItem(key, value));
        // Files and secrets don't depend on each other and are written side by side. The page is
        // ready when the last of them is done.
        await Promise.all([writeSecrets(), ...Object.entries(files).map(([path, text]) => writeFile(path, text))]);
    }, device);
}
