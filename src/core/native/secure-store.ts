import { makeSingleton } from '@core/singletons/singletons';

/**
 * Keeps tokens, access keys and passwords where nobody but the app can read them.
 * Whatever belongs to one account is kept under keys that begin with its site id, so that it can go with the account.
 */
export abstract class CoreSecureStore {
    abstract get(key: string): Promise<string | undefined>;
    abstract set(key: string, value: string): Promise<void>;
    abstract delete(key: string): Promise<void>;
    abstract deleteByPrefix(prefix: string): Promise<void>;
}

export const SecureStore = makeSingleton(CoreSecureStore);
