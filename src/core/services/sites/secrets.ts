import { SecureStore } from '@core/native/secure-store';

/** What an account needs to reach its site. None of it is in the database. */
export interface SiteSecrets {
    token: string;
    /** An empty text when the site gave none. */
    privateToken: string;
    /** Opens the site's files without the token. */
    accessKey?: string;
}

export async function readSecrets(siteId: string): Promise<SiteSecrets> {
    const [tokens, accessKey] = await Promise.all([
        SecureStore.get(getTokensKey(siteId)),
        SecureStore.get(getAccessKeyKey(siteId)),
    ]);
    const [token = '', privateToken = ''] = tokens ? (JSON.parse(tokens) as string[]) : [];

    return { token, privateToken, accessKey };
}

/** Both in one entry, so that they always belong together. */
export async function storeTokens(siteId: string, token: string, privateToken: string): Promise<void> {
    await SecureStore.set(getTokensKey(siteId), JSON.stringify([token, privateToken]));
}

export async function storeAccessKey(siteId: string, accessKey?: string): Promise<void> {
    if (accessKey) {
        await SecureStore.set(getAccessKeyKey(siteId), accessKey);
    } else {
        await SecureStore.delete(getAccessKeyKey(siteId));
    }
}

export async function deleteSecrets(siteId: string): Promise<void> {
    await SecureStore.deleteByPrefix(siteId);
}

function getTokensKey(siteId: string): string {
    return `${siteId}:tokens`;
}

function getAccessKeyKey(siteId: string): string {
    return `${siteId}:accesskey`;
}
