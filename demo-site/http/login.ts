/*
 * Signs browsers in and out, passes a sign-in on to the app, and changes passwords. The login form
 * and the autologin key both end in startSession, which sets the cookie, followed by a redirect.
 * The other handlers find the user again through that cookie. Handlers that need a user send the
 * browser to the login form with their own address in `wantsurl`, and the form brings it back
 * there.
 */
import { createHash } from 'node:crypto';
import { now } from '../kit/clock';
import { users, type User } from '../content/people';
import type { Exchange } from './exchange';
import { escapeHtml } from '../kit/html';
import { renderPage } from './layout';

/** The site's sign-in form. Afterwards the browser goes on to the page it wanted. */
export async function serveLogin(exchange: Exchange): Promise<void> {
    const { site } = exchange;
    // The first visit has `wantsurl` in the address and the posted form has it in a hidden field;
    // readParameters covers both.
    const { username, password, wantsurl } = await exchange.readParameters();
    const next = isOwnAddress(exchange, wantsurl) ? wantsurl : `${site.url}/`;

    // No username at all means that the form is only being opened. An empty one counts as an
    // attempt and gets the error message.
    if (username === undefined) {
        return showForm(exchange, next);
    }

    // A field name with brackets arrives as a record, so both values are turned into text before
    // the search.
    const user = site.users.first({ username: String(username), password: String(password) });

    // An unknown, a suspended and an unconfirmed user get the same message, which doesn't tell
    // them apart.
    if (!user || user.suspended || !user.confirmed) {
        return showForm(exchange, next, 'Invalid login, please try again');
    }

    // The cookie must be set before redirect sends the headers.
    startSession(exchange, user);
    exchange.redirect(next);
}

/**
 * The form posts to an address without a query, so the wanted page has to travel in the hidden
 * field, also after a failed attempt. The error goes into the page unescaped; callers pass fixed
 * texts.
 */
function showForm(exchange: Exchange, next: string, error = ''): void {
    exchange.sendHtml(
        renderPage(
            exchange.site,
            undefined,
            'Log in',
            `<form method="post" action="${exchange.site.url}/login/index.php">
                <p class="error" role="alert">${error}</p>
                <input type="hidden" name="wantsurl" value="${escapeHtml(next)}">
                <label>Username <input name="username" autocomplete="username" required></label>
                <label>Password <input name="password" type="password" autocomplete="current-password" required></label>
                <button>Log in</button>
            </form>`,
        ),
    );
}

export function serveLogout(exchange: Exchange): void {
    exchange.site.sessions.closeBrowserSession(exchange.cookies.session);
    exchange.redirect(`${exchange.site.url}/`);
}

/** Signs the browser in with a key that the app has just got, and goes on to a page of the site. */
export function serveAutologin(exchange: Exchange): void {
    const { site, url } = exchange;
    const userId = Number(url.searchParams.get('userid'));
    const next = url.searchParams.get('urltogo');
    const user = site.users.find(userId);

    // The user is checked first, so a request for an unknown user never gets as far as using the
    // key.
    if (!user || !site.sessions.useAutologinKey(url.searchParams.get('key') ?? '', userId)) {
        exchange.sendHtml(renderPage(site, undefined, 'Incorrect key', '<p>The key is used up or too old.</p>'), 403);

        return;
    }

    startSession(exchange, user);
    exchange.redirect(isOwnAddress(exchange, next) ? next : `${site.url}/`);
}

/** Signs somebody in for the app: the browser hands the token over by the app's own URL scheme. */
export function serveLaunch(exchange: Exchange): void {
    const { site, url } = exchange;
    const user = site.sessions.findByBrowserSession(exchange.cookies.session);

    if (!user) {
        exchange.redirect(`${site.url}/login/index.php?wantsurl=${encodeURIComponent(url.href)}`);

        return;
    }

    // The hash covers the site's address and the passport from the request, which ties the answer
    // to that request.
    const signature = createHash('md5')
        .update(site.url + (url.searchParams.get('passport') ?? ''))
        .digest('hex');
    const payload = [signature, site.sessions.getToken(user), site.sessions.getPrivateToken(user)].join(':::');
    // Only characters that a URL scheme may contain remain, so `my-app:` becomes `my-app` and the
    // address keeps its form.
    const scheme = (url.searchParams.get('urlscheme') ?? '').replace(/[^a-z0-9.+-]/gi, '');
    const address = `${scheme}://token=${Buffer.from(payload).toString('base64')}`;

    // The script follows the link at once; the link itself remains for a browser that doesn't open
    // the app without a click.
    exchange.sendHtml(
        renderPage(
            site,
            user,
            'You are signed in',
            `<p><a id="launchapp" href="${escapeHtml(address)}">Go back to the app</a></p>
            <script>location.href = document.getElementById('launchapp').href;</script>`,
        ),
    );
}

/** The page where a forced change of the password happens. */
export async function serveChangePassword(exchange: Exchange): Promise<void> {
    const { site } = exchange;
    const user = site.sessions.findByBrowserSession(exchange.cookies.session);
    const { password } = await exchange.readParameters();

    if (!user) {
        return exchange.redirect(`${site.url}/login/index.php?wantsurl=${encodeURIComponent(exchange.url.href)}`);
    }
    if (typeof password === 'string' && password) {
        // The new password and the end of the forced change are written together, so the user
        // isn't asked again.
        Object.assign(site.rows(users).get(user.id), { password, forcePasswordChange: false });
    }

    exchange.sendHtml(
        renderPage(
            site,
            user,
            'Change password',
            password
                ? '<p>Password changed. You can go back to the app.</p>'
                : `<form method="post">
                    <label>New password <input name="password" type="password" autocomplete="new-password" required></label>
                    <button>Save</button>
                </form>`,
        ),
    );
}

/**
 * Has to run before anything is sent, because it only sets a header. HttpOnly hides the cookie
 * from scripts in the page. Lax still sends it when somebody follows a link from elsewhere, as
 * serveAutologin's redirects and links from the app need. Without an expiry the cookie is meant to
 * last until the browser closes.
 */
function startSession({ site, response }: Exchange, user: User): void {
    user.lastaccess = now();
    response.setHeader(
        'Set-Cookie',
        `session=${site.sessions.openBrowserSession(user.id)}; Path=/; HttpOnly; SameSite=Lax`,
    );
}

/** Only the site's own pages: a link must not lead a signed-in browser elsewhere. */
function isOwnAddress({ site }: Exchange, address: unknown): address is string {
    // The slash at the end matters: without it, a longer host name that merely begins with the
    // site's address would pass.
    return typeof address === 'string' && address.startsWith(`${site.url}/`);
}
