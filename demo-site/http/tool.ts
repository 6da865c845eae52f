/*
 * Plays both ends of a tool launch. serveToolLaunch finds the signed-in user and the activity,
 * then sends a page whose form posts the launch parameters to the tool's address. serveTool is a
 * receiver for such posts and greets the person by the name in the form. The two share no state:
 * the request carries all that the second one uses.
 */
import { getLaunchParameters, tools } from '../content/activities/lti';
import { getModuleFor } from '../kit/access';
import { SiteError } from '../kit/errors';
import { escapeHtml } from '../kit/html';
import type { Exchange } from './exchange';
import { renderPage } from './layout';

/** A tool of another provider. It knows of people only what the site has sent along. */
export async function serveTool(exchange: Exchange): Promise<void> {
    const { lti_message_type: message, lis_person_name_full: name } = await exchange.readParameters();

    if (exchange.method !== 'POST' || message !== 'basic-lti-launch-request') {
        return exchange.sendHtml('<h1>This tool opens from a course only</h1>', 400);
    }

    exchange.sendHtml(
        `<!DOCTYPE html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
        <title>Vocabulary trainer</title><h1>Hello, ${escapeHtml(String(name))}!</h1>
        <p>Three cards are waiting for you.</p>
        <details><summary>das Moor</summary>the bog</details>
        <details><summary>der Reiher</summary>the heron</details>
        <details><summary>das Schilf</summary>the reed</details></html>`,
    );
}

/** Sends somebody who is signed in at the site on to a tool. */
export function serveToolLaunch(exchange: Exchange): void {
    const { site, url } = exchange;
    const user = site.sessions.findByBrowserSession(exchange.cookies.session);

    if (!user) {
        // The address is encoded whole, so that its own query, with the id of the activity, stays
        // one value of wantsurl.
        return exchange.redirect(`${site.url}/login/index.php?wantsurl=${encodeURIComponent(url.href)}`);
    }

    try {
        // A missing id becomes 0, which belongs to no type of activity, so getModule throws and
        // the catch below takes over.
        const { activity } = getModuleFor(site, user, Number(url.searchParams.get('id')));
        const tool = site.rows(tools).get(activity.id);
        const fields = Object.entries(getLaunchParameters(site, user, tool)).map(
            ([name, value]) => `<input type="hidden" name="${name}" value="${escapeHtml(value)}">`,
        );

        // The script sends the form at once; the button remains for browsers that run no scripts.
        exchange.sendHtml(
            renderPage(
                site,
                user,
                'One moment',
                `<form method="post" action="${escapeHtml(tool.toolurl)}">${fields.join('')}<button>Go on</button></form>
                <script>document.forms[0].submit();</script>`,
            ),
        );
    } catch (error) {
        // Refusals of the site become a page with status 404, anything else is passed on.
        if (!(error instanceof SiteError)) {
            throw error;
        }

        exchange.sendHtml(renderPage(site, user, 'Not available', `<p>${escapeHtml(error.message)}</p>`), 404);
    }
}
