/*
 * Shows simple versions of the site's pages to a browser: front page, courses, enrolment,
 * activities, and a general page for other addresses. servePage goes through the addresses in
 * order, and the first match answers. The front page, the policy and the meetings come before the
 * sign-in check, so they are open to visitors; whatever follows can rely on a user. Errors of the
 * SiteError kind become a page with status 404, and others are passed on to the caller.
 */
import { courses, enrolments, sections, SITE_HOME_ID } from '../content/courses';
import type { User } from '../content/people';
import { canAccessCourse, getModuleFor, isTeacher } from '../kit/access';
import { getModules } from '../kit/activities';
import { isOpen } from '../kit/availability';
import { chooseLanguage, FILE_PLACEHOLDER } from '../kit/call';
import { contextId } from '../kit/contexts';
import { SiteError } from '../kit/errors';
import { enrol } from '../kit/enrolment';
import type { Exchange } from './exchange';
import { escapeHtml } from '../kit/html';
import { renderPage } from './layout';

/** The site's own pages, so that links that leave the app lead somewhere. */
export async function servePage(exchange: Exchange): Promise<void> {
    const { site, url } = exchange;
    const user = site.sessions.findByBrowserSession(exchange.cookies.session);
    // An undefined status falls back to the 200 of sendHtml.
    const page = (title: string, body: string, status?: number): void =>
        exchange.sendHtml(renderPage(site, user, title, body), status);

    if (url.pathname === '/') {
        return page('Welcome', renderFrontPage(exchange, user));
    }
    if (url.pathname === '/policy.html') {
        return page('Site policy', '<p>Be kind, quote your sources, and close the gate behind you.</p>');
    }
    if (url.pathname.startsWith('/meeting/')) {
        return page('The meeting', '<p>Here people would see and hear one another.</p>');
    }
    if (!user) {
        return exchange.redirect(`${site.url}/login/index.php?wantsurl=${encodeURIComponent(url.href)}`);
    }

    // A missing id becomes 0 and one that isn't a number becomes NaN.
    const id = Number(url.searchParams.get('id'));

    try {
        // Without access to the course no branch matches, and the request ends at the general page
        // below.
        if (url.pathname === '/course/view.php' && canAccessCourse(site, user, id)) {
            return page(plain(site.rows(courses).get(id).fullname), renderCourse(exchange, user, id));
        }
        if (url.pathname === '/enrol/index.php') {
            const { fullname, fee } = site.rows(courses).get(id);

            // Enrolling takes a POST, so merely opening the page changes nothing. The redirect
            // afterwards keeps a reload from posting again.
            if (fee && exchange.method === 'POST') {
                enrol(site, user.id, id);

                return exchange.redirect(`${site.url}/course/view.php?id=${id}`);
            }

            return page(
                plain(fullname),
                fee
                    ? `<form method="post"><button>Pay ${escapeHtml(fee)}</button></form><p>No money moves here.</p>`
                    : '<p>You can’t join this course here.</p>',
            );
        }
        if (/^\/mod\/\w+\/view\.php$/.test(url.pathname)) {
            const { activity, type } = getModuleFor(site, user, id);
            // Texts name their files by a placeholder, which is replaced by the address that
            // serves them. The revision 0 used for content works for any stored revision, because
            // serve in files.ts ignores that number.
            const area = `${site.url}/pluginfile.php/${contextId('module', id)}/mod_${type.name}`;
            // Not every type of activity has a content field; those without one show just their
            // intro.
            const text = 'content' in activity ? String(activity.content) : '';

            return page(
                plain(activity.name),
                (activity.intro ?? '').replaceAll(FILE_PLACEHOLDER, `${area}/intro`) +
                    plain(text).replaceAll(FILE_PLACEHOLDER, `${area}/content/0`),
            );
        }
    } catch (error) {
        // Only the site's own refusals are shown as a page; hiding other errors here would make
        // them look like a missing page.
        if (!(error instanceof SiteError)) {
            throw error;
        }

        return page('Not available', `<p>${escapeHtml(error.message)}</p>`, 404);
    }

    // The address comes from the request, so it is escaped before it goes into the HTML.
    const address = escapeHtml(url.pathname + url.search);

    return page('A page of the site', `<p>The real site would show <code>${address}</code> here.</p>`);
}

function renderFrontPage({ site }: Exchange, user?: User): string {
    // A signed-in user sees the courses of their enrolments. A visitor sees the visible ones
    // without the site home, which is itself kept as a course and supplies the summary above the
    // list.
    const own = user
        ? site
              .rows(enrolments)
              .where({ user: user.id })
              .map(({ course }) => site.rows(courses).get(course))
        : site.rows(courses).all.filter(({ id, visible }) => visible && id !== SITE_HOME_ID);
    const links = own.map(
        ({ id, fullname }) =>
            `<li><a href="${site.url}/course/view.php?id=${id}">${escapeHtml(plain(fullname))}</a></li>`,
    );

    return (
        `${site.rows(courses).get(SITE_HOME_ID).summary}<h2>${user ? 'My courses' : 'Courses'}</h2>` +
        `<ul>${links.join('')}</ul><p><a href="${site.url}/demo">Try things out</a>: faults, changes, a fresh start.</p>`
    );
}

/**
 * Teachers also see hidden sections and modules that aren't open; others get only what is visible
 * and open to them. A section whose modules are all filtered out still appears, with an empty
 * list.
 */
function renderCourse({ site }: Exchange, user: User, courseId: number): string {
    const teacher = isTeacher(site, user, courseId);

    return site
        .rows(sections)
        .where({ course: courseId })
        .filter(({ visible }) => visible || teacher)
        .map(({ name, number }) => {
            const links = getModules(site, courseId, number)
                .filter(module => teacher || isOpen(site, user, module))
                .map(({ id, type, activity }) => {
                    const address = `${site.url}/mod/${type.name}/view.php?id=${id}`;

                    // The language is chosen first and the result escaped last, so that what
                    // reaches the page is the escaped text.
                    return `<li><a href="${address}">${escapeHtml(plain(activity.name))}</a></li>`;
                });

            return `<section><h2>${escapeHtml(plain(name))}</h2><ul>${links.join('')}</ul></section>`;
        })
        .join('');
}

/** A name without the marks of the languages that it is written in. */
const plain = (text: string): string => chooseLanguage(text, 'en');
