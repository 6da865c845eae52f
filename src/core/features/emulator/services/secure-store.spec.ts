/*
 * Tests the secure store through its public methods and, where that is not enough, by opening its
 * IndexedDB database directly. The tests share one database that none of them empties, so each
 * puts its values under a fresh random `site`. Creating another `SecureStoreMock` stands for a
 * reload: it starts without a connection or key in memory and has to find both again.
 */
import { SecureStoreMock } from './secure-store';

/**
 * Opens the database without a version, so it takes the one that exists. A store must have written
 * something before, or there would be no object store to read. The connection is closed once the
 * rows are there.
 */
const readDatabase = async (storeName: string): Promise<unknown[]> => {
    const database = await new Promise<IDBDatabase>(resolve => {
        const request = indexedDB.open('SecureStore');
        request.onsuccess = () => resolve(request.result);
    });

    return new Promise(resolve => {
        const request = database.transaction(storeName).objectStore(storeName).getAll();
        request.onsuccess = () => {
            database.close();
            resolve(request.result);
        };
    });
};

describe('secrets in the browser', () => {
    let site: string;

    beforeEach(() => {
        site = crypto.randomUUID();
    });

    it('keeps them over a reload, unreadable on the disk', async () => {
        const secret = `pässword ${site}`;
        await new SecureStoreMock().set(`${site}:token`, secret);
        // Writes the same name again from another instance, so the later value must replace the
        // earlier one.
        await new SecureStoreMock().set(`${site}:token`, `${secret} 2`);

        await expect(new SecureStoreMock().get(`${site}:token`)).resolves.toBe(`${secret} 2`);

        const values = (await readDatabase('values')) as { data: ArrayBuffer }[];
        expect(values.length).toBeGreaterThan(0);
        // The random id is part of the secret and plain ASCII, so it would show up in the decoded
        // bytes if the value were stored unencrypted.
        expect(values.map(({ data }) => new TextDecoder().decode(data)).join()).not.toContain(site);

        const [key] = (await readDatabase('keys')) as CryptoKey[];
        await expect(crypto.subtle.exportKey('raw', key)).rejects.toThrow();
    });

    it('works when several start at the same time', async () => {
        // Each instance loads the key on its own. If none is stored yet, several may generate one,
        // but `add` accepts only the first and the others must adopt it.
        const stores = [1, 2, 3].map(() => new SecureStoreMock());
        await Promise.all(stores.map((store, index) => store.set(`${site}:${index}`, String(index))));

        // Reading everything through the first instance succeeds only if all three encrypted with
        // the same key.
        await expect(Promise.all([0, 1, 2].map(index => stores[0].get(`${site}:${index}`)))).resolves.toEqual([
            '0',
            '1',
            '2',
        ]);
    });

    it('goes on after the browser has closed its database', async () => {
        const store = new SecureStoreMock();
        await store.set(`${site}:token`, 'secret');
        // The field still holds the closed connection, so the next transaction throws and `run`
        // has to open the database again.
        (await store['database'])!.close();

        await expect(store.get(`${site}:token`)).resolves.toBe('secret');
    });

    it('forgets one secret, or all of an account and no other', async () => {
        const store = new SecureStoreMock();
        // `ü` lies beyond ASCII but still below the range's upper end, while `${site}2:a` shares
        // the id but not the prefix with its colon.
        const keys = [`${site}:a`, `${site}:b`, `${site}:ü`, `${site}2:a`];
        await Promise.all(keys.map(key => store.set(key, 'secret')));
        const getAll = () => Promise.all(keys.map(key => store.get(key)));

        await store.delete(`${site}:a`);
        await expect(getAll()).resolves.toEqual([undefined, 'secret', 'secret', 'secret']);

        await store.deleteByPrefix(`${site}:`);
        await expect(getAll()).resolves.toEqual([undefined, undefined, undefined, 'secret']);
    });

    it('gives nothing for a value put in the place of another', async () => {
        const store = new SecureStoreMock();
        await store.set(`${site}:a`, 'secret');

        await new Promise<void>(resolve => {
            const request = indexedDB.open('SecureStore');
            request.onsuccess = () => {
                const transaction = request.result.transaction('values', 'readwrite');
                const values = transaction.objectStore('values');
                const read = values.get(`${site}:a`);
                // Copies the initialization vector and the data unchanged. Only the name differs,
                // and since it is authenticated with the data, decryption under `b` fails.
                read.onsuccess = () => values.put(read.result, `${site}:b`);
                transaction.oncomplete = () => {
                    request.result.close();
                    resolve();
                };
            };
        });

        await expect(store.get(`${site}:b`)).resolves.toBeUndefined();
        await expect(store.get(`${site}:a`)).resolves.toBe('secret');
    });
});
