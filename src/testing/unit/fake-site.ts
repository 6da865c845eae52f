/*
 * Plays a site in memory: `answer` looks at a request's address and passes its fields on to the
 * login, the public configuration or a function call. Tokens tie these together without being
 * stored, as they are computed from the user's name and `session` both when given out and when
 * checked. The public fields are read at each request, so tests can change them at any time.
 * `answer` is an arrow function because it is handed over without its object.
 */
import type { FakeAnswer, SentRequest } from './network';

export interface FakeUser {
    username: string;
    password: string;
    userid: number;
    fullname?: string;
}

/**
 * A small site for tests of the app's services: it gives tokens, tells about itself and its users, and answers the
 * functions that a test adds. Put its `answer` behind a `FakeNetwork`.
 */
export class FakeSite {
    /** Answers of functions with a token, by name. */
    functions: Record<string, (parameters: Record<string, string>, user: FakeUser) => unknown> = {};
    /** Complete or replace what the site tells about itself. */
    info: Record<string, unknown> = {};
    /**
     * Spread over the defaults, so an equal key wins; given without a token.
     */
    publicConfig: Record<string, unknown> = {};
    settings: Record<string, string> = {};
    /**
     * `signIn` of the test accounts builds passwords as the username plus "-password", so these
     * must keep that form.
     */
    users: FakeUser[] = [
        { username: 'ana', password: 'ana-password', userid: 3, fullname: 'Ana Lopes' },
        { username: 'bo', password: 'bo-password', userid: 4, fullname: 'Bo Lind' },
    ];
    /** The number of the tokens that hold now: all others have ended. */
    session = 1;

    constructor(readonly url: string) {}

    /**
     * In session 1 "ana" has "ana-token-1". Once `session` is 2, only "ana-token-2" matches, and
     * the old one gets `invalidtoken`.
     */
    getToken(user: FakeUser): string {
        return `${user.username}-token-${this.session}`;
    }

    /** Nothing for requests of other sites. */
    readonly answer = ({ url, body }: SentRequest): FakeAnswer | undefined => {
        // The slash at the end keeps out hosts whose names merely begin with this one's. Parsing
        // both sides makes them comparable, such as in the case of the host's letters.
        if (!new URL(url).href.startsWith(new URL(`${this.url}/`).href)) {
            return undefined;
        }
        if (url.includes('/login/token.php')) {
            return { body: this.signIn(body) };
        }
        if (url.includes('info=tool_mobile_get_public_config')) {
            return { body: [{ error: false, data: this.getPublicConfig() }] };
        }

        // Whatever else is under the site's address counts as a function call, whichever path it
        // has.
        return { body: this.call(body) };
    };

    private signIn({ username, password, appsitecheck }: Record<string, string>): object {
        const user = this.users.find(user => user.username === username && user.password === password);

        // Comes before the result of the search is used, so the check succeeds without valid
        // credentials.
        if (appsitecheck) {
            return { appsitecheck: 'ok' };
        }

        return user
            ? { token: this.getToken(user), privatetoken: `${username}-private` }
            : { error: 'Invalid login, please try again', errorcode: 'invalidlogin' };
    }

    private getPublicConfig(): object {
        return { wwwroot: this.url, httpswwwroot: this.url, sitename: 'Campus', typeoflogin: 1, ...this.publicConfig };
    }

    private call({ wsfunction, wstoken, ...parameters }: Record<string, string>): unknown {
        const user = this.users.find(user => this.getToken(user) === wstoken);

        if (!user) {
            return { exception: 'core_exception', errorcode: 'invalidtoken', message: 'Invalid token' };
        }
        // This function and the next are handled before `functions`: entries of the same names
        // there would be listed but not called.
        if (wsfunction === 'core_webservice_get_site_info') {
            return this.getInfo(user);
        }
        if (wsfunction === 'tool_mobile_get_config') {
            return { settings: Object.entries(this.settings).map(([name, value]) => ({ name, value })), warnings: [] };
        }

        // Because of `??`, a function that returns `undefined` or `null` gets the same error as
        // one that doesn't exist; `false`, 0 and empty lists pass.
        return (
            this.functions[wsfunction]?.(parameters, user) ?? {
                exception: 'core_exception',
                errorcode: 'invalidrecord',
                message: `There is no function ${wsfunction}`,
            }
        );
    }

    /**
     * Lists the functions present at this moment; those added later are missing until the app asks
     * again. A `functions` key in `info` replaces the whole list.
     */
    private getInfo({ username, userid, fullname }: FakeUser): object {
        return {
            sitename: 'Campus',
            siteurl: this.url,
            siteid: 1,
            version: '2024000000',
            release: '4.3',
            username,
            userid,
            fullname,
            userprivateaccesskey: `${username}-access-key`,
            functions: Object.keys(this.functions).map(name => ({ name, version: '4.3' })),
            ...this.info,
        };
    }
}
