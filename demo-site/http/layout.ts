/*
 * Builds the HTML frame that the site's browser pages share: head, inline styles, a header with
 * the account link, and a main part. Callers such as the login form and the course pages pass a
 * title as plain text and a body as finished HTML. The function only returns text; sending it is
 * left to the caller.
 */
import { fullName, type User } from '../content/people';
import type { Site } from '../site';
import { escapeHtml } from '../kit/html';

/**
 * `color-scheme` lets the browser choose background and text colours for dark mode, so only links
 * and errors need their own below.
 */
const STYLE = `
    :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
    body { margin: 0 auto; max-width: 44rem; padding: 1.5rem 1rem 4rem; }
    header { display: flex; flex-wrap: wrap; gap: .5rem 1rem; align-items: baseline; margin-bottom: 2rem; }
    header strong { font-size: 1.25rem; flex: 1; }
    a { color: #0f6b5c; }
    form { display: grid; gap: 1rem; max-width: 22rem; margin-block: 1rem; }
    label { display: grid; gap: .25rem; }
    input, select, button { font: inherit; padding: .6rem .8rem; border: 1px solid #8a979c; border-radius: .5rem; }
    button { background: #0f6b5c; color: #fff; border: 0; cursor: pointer; }
    section { margin: 2rem 0; }
    table { border-collapse: collapse; width: 100%; } td, th { text-align: start; padding: .4rem .6rem .4rem 0; }
    img { max-width: 100%; }
    .error { color: #b3261e; }
    @media (prefers-color-scheme: dark) { a { color: #7fd1c1; } .error { color: #ffb4ab; } }
`;

/** A page of the site as a browser shows it. `body` is HTML. */
export function renderPage(site: Site, user: User | undefined, title: string, body: string): string {
    // The user affects nothing but this corner of the page.
    const account = user
        ? `<span>${escapeHtml(fullName(user))}</span> <a href="${site.url}/login/logout.php">Log out</a>`
        : `<a href="${site.url}/login/index.php">Log in</a>`;

    // The title is escaped here, so a caller that escapes it as well would do it twice. The body
    // goes in as it is, so callers must escape the texts they put into it.
    return `<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)} | ${escapeHtml(site.settings.name)}</title>
<style>${STYLE}</style>
</head>
<body>
<header><strong><a href="${site.url}/">${escapeHtml(site.settings.name)}</a></strong> ${account}</header>
<main><h1>${escapeHtml(title)}</h1>${body}</main>
</body>
</html>`;
}
