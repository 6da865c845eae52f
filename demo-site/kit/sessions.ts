import { createHash, randomBytes } from 'node:crypto';
import type { User } from '../content/people';
import type { Site } from '../site';
import { refusal } from './errors';

/** An auto-login key works once, for a minute. */
const AUTOLOGIN_KEY_LIFETIME = 60_000;

/** Who is signed in: by the app's tokens, and by the browser's cookies. */
export class Sessions {
    /** Part of every token, so that raising it ends them all. */
    protected generation = 1;
    protected autologinKeys = new Map<string, { userId: number; expires: number }>();
    protected browsers = new Map<string, number>();

    constructor(protected site: Site) {}

    /** Tokens are worked out, not stored: an app stays signed in when the demo site starts anew. */
    getToken(user: User): string {
        return this.derive('token', user);
    }

    getPrivateToken(user: User): string {
        return this.derive('privatetoken', user) + this.derive('privatetoken2', user);
    }

    /** Opens the user's files without token. */
    getAccessKey(user: User): string {
        return this.derive('accesskey', user);
    }

    findByToken(token: string | undefined): User {
        const user = token && this.find('token', token);

        if (!user) {
            throw refusal('invalidtoken', 'Invalid token - token not found');
        }

        return user;
    }

    findByAccessKey(key: string): User | undefined {
        return this.find('accesskey', key);
    }

    /** Makes every token and access key worthless, as after a long time. */
    expireTokens(): void {
        this.generation++;
    }

    createAutologinKey(user: User): string {
        const key = randomBytes(16).toString('hex');
        this.autologinKeys.set(key, { userId: user.id, expires: Date.now() + AUTOLOGIN_KEY_LIFETIME });

        return key;
    }

    /** The owner of a key, which can't be used again. */
    useAutologinKey(key: string, userId: number): boolean {
        const found = this.autologinKeys.get(key);
        this.autologinKeys.delete(key);

        return found?.userId === userId && found.expires > Date.now();
    }

    /** Signs somebody in on the site's own pages. The result is the cookie's value. */
    openBrowserSession(userId: number): string {
        const id = randomBytes(16).toString('hex');
        this.browsers.set(id, userId);

        return id;
    }

    closeBrowserSession(id: string): void {
        this.browsers.delete(id);
    }

    findByBrowserSession(id: string | undefined): User | undefined {
        const userId = id && this.browsers.get(id);

        return userId ? this.site.users.find(userId) : undefined;
    }

    protected find(kind: string, secret: string): User | undefined {
        return this.site.users.all.find(user => this.derive(kind, user) === secret);
    }

    protected derive(kind: string, user: User): string {
        return createHash('md5')
            .update([this.site.settings.name, kind, user.id, user.username, this.generation].join('|'))
            .digest('hex');
    }
}
