/**
 * Matches the name of a secret and its value, also inside JSON or a URL-encoded address. After a space only long values count,
 * which spares "Invalid token: sign in again". File addresses can hold an access key in their path.
 */
const SECRET =
    /(?:token|accesskey|passport)\\*"?(?:(?:[=:|]|%3d)\\*"?([a-z0-9_]+)|\s*[=:|]\s*\\*"?([a-z0-9_]{16,}))|tokenpluginfile\.php(?:\\*\/|%2f)([a-z0-9]+)/gi;

/** Hides tokens and keys in a text that is shown or logged, wherever their values stand. */
export function maskSecrets(text: string, context = text): string {
    const secrets = new Set([...context.matchAll(SECRET)].map(([, ...values]) => values.find(Boolean)!));

    return [...secrets].reduce((masked, secret) => masked.replaceAll(secret, 'secret'), text);
}
