import { Injectable } from '@angular/core';
import { CoreSecureStore } from '@core/native/secure-store';
import { CoreLogger } from '@core/singletons/logger';

const KEY_NAME = 'main';

interface SealedValue {
    iv: Uint8Array<ArrayBuffer>;
    data: ArrayBuffer;
}

/** Keeps values encrypted in the browser, under a key that can be used there but never read. */
@Injectable({ providedIn: 'root' })
export class SecureStoreMock extends CoreSecureStore {
    /** Name of the browser's database. A change counts until the first value is read or written. */
    store = 'SecureStore';

    private readonly logger = CoreLogger.getInstance('SecureStoreMock');
    private database?: Promise<IDBDatabase>;
    private cryptoKey?: Promise<CryptoKey>;

    async get(key: string): Promise<string | undefined> {
        const sealed = await this.run<SealedValue | undefined>('values', 'readonly', values => values.get(key));

        if (!sealed) {
            return undefined;
        }

        try {
            const data = await crypto.subtle.decrypt(
                getAlgorithm(key, sealed.iv),
                await this.getCryptoKey(),
                sealed.data,
            );

            return new TextDecoder().decode(data);
        } catch (error) {
            // The browser has lost the key, and with it the value.
            this.logger.error('A stored secret cannot be read', error);

            return undefined;
        }
    }

    async set(key: string, value: string): Promise<void> {
        const iv = crypto.getRandomValues(new Uint8Array(12));
        const data = await crypto.subtle.encrypt(
            getAlgorithm(key, iv),
            await this.getCryptoKey(),
            new TextEncoder().encode(value),
        );

        await this.run('values', 'readwrite', values => values.put({ iv, data } satisfies SealedValue, key));
    }

    async delete(key: string): Promise<void> {
        await this.run('values', 'readwrite', values => values.delete(key));
    }

    async deleteByPrefix(prefix: string): Promise<void> {
        const keys = IDBKeyRange.bound(prefix, `${prefix}\uffff`);

        await this.run('values', 'readwrite', values => values.delete(keys));
    }

    private async getCryptoKey(): Promise<CryptoKey> {
        this.cryptoKey ??= this.loadCryptoKey();

        try {
            return await this.cryptoKey;
        } catch (error) {
            this.cryptoKey = undefined;

            throw error;
        }
    }

    private async loadCryptoKey(): Promise<CryptoKey> {
        const getStored = () => this.run<CryptoKey | undefined>('keys', 'readonly', keys => keys.get(KEY_NAME));
        const storedKey = await getStored();

        if (storedKey) {
            return storedKey;
        }

        const newKey = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);

        try {
            await this.run('keys', 'readwrite', keys => keys.add(newKey, KEY_NAME));

            return newKey;
        } catch (error) {
            // Another tab was faster.
            const otherKey = await getStored();

            if (!otherKey) {
                throw error;
            }

            return otherKey;
        }
    }

    /** Resolves with the request's result once it is safe on the disk. */
    private async run<T>(
        storeName: 'keys' | 'values',
        mode: IDBTransactionMode,
        start: (store: IDBObjectStore) => IDBRequest,
    ): Promise<T> {
        const transaction = await this.begin(storeName, mode).catch(() => {
            // Browsers close databases by themselves, for instance of pages that were in the background for long.
            this.database = undefined;

            return this.begin(storeName, mode);
        });

        return new Promise((resolve, reject) => {
            const request = start(transaction.objectStore(storeName));

            transaction.oncomplete = () => resolve(request.result);
            transaction.onabort = () => reject(transaction.error);
        });
    }

    private async begin(storeName: string, mode: IDBTransactionMode): Promise<IDBTransaction> {
        this.database ??= openDatabase(this.store);

        return (await this.database).transaction(storeName, mode, { durability: 'strict' });
    }
}

function openDatabase(name: string): Promise<IDBDatabase> {
    return new Promise((resolve, reject) => {
        const request = indexedDB.open(name, 1);

        request.onupgradeneeded = () => {
            request.result.createObjectStore('keys');
            request.result.createObjectStore('values');
        };
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
    });
}

/** Bound to the value's name, so that no value can be put in another's place. */
function getAlgorithm(key: string, iv: Uint8Array<ArrayBuffer>): AesGcmParams {
    return { name: 'AES-GCM', iv, additionalData: new TextEncoder().encode(key) };
}
