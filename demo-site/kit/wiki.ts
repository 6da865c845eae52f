import { type Subwiki, subwikis, type Wiki, type WikiPage, wikiPages, wikis } from '../content/activities/wiki';
import { enrolments } from '../content/courses';
import { groups } from '../content/groups';
import { getModuleFor, isTeacher } from './access';
import { getModuleId } from './activities';
import type { Call } from './call';
import { contextId } from './contexts';
import { refusal } from './errors';
import { linkEntries } from './glossary';
import { defineTagArea } from './tags';

/** A part of a wiki, also before it has a page. Its id is -1 then. */
export type WikiPart = Subwiki;

export const getWikiContext = ({ id }: Pick<Wiki, 'id'>): number => contextId('module', getModuleId('wiki', id));

/** A wiki that the caller may open. */
export function getWikiFor({ site, user }: Call, id: number): Wiki {
    getModuleFor(site, user, getModuleId('wiki', id));

    return site.rows(wikis).get(id);
}

/** The parts that the caller may read: teachers all, others those of their groups and their own. */
export function getParts({ site, user }: Call, wiki: Wiki): WikiPart[] {
    const teaches = isTeacher(site, user, wiki.course);
    const groupIds = wiki.groupmode
        ? site
              .rows(groups)
              .where({ course: wiki.course })
              .filter(({ members }) => teaches || members.includes(user.id))
              .map(({ id }) => id)
        : [0];
    const people = site
        .rows(enrolments)
        .where({ course: wiki.course, role: 'student' })
        .map(enrolment => enrolment.user)
        .filter(id => teaches || id === user.id);
    const places = wiki.isIndividual
        ? people.map(person => ({ group: 0, user: person }))
        : groupIds.map(group => ({ group, user: 0 }));

    return places.map(
        place => site.rows(subwikis).first({ wiki: wiki.id, ...place }) ?? { id: -1, wiki: wiki.id, ...place },
    );
}

export function getPart(call: Call, wiki: Wiki, group: number, user: number): WikiPart {
    const part = getParts(call, wiki).find(found => found.group === Math.max(group, 0) && found.user === user);

    if (!part) {
        throw refusal('cannotviewpage', 'You cannot view this page.');
    }

    return part;
}

/** A page that the caller may read, with what it belongs to. */
export function getPageFor(call: Call, id: number): { page: WikiPage; part: WikiPart; wiki: Wiki } {
    const page = call.site.rows(wikiPages).get(id);
    const part = call.site.rows(subwikis).get(page.subwiki);
    const wiki = getWikiFor(call, part.wiki);

    return { page, part: getPart(call, wiki, part.group, part.user), wiki };
}

/** The sections of a page by their headings. */
export const SECTION = /(?=<h3>)/;

export const getSectionTitle = (section: string): string => /<h3>(.*?)<\/h3>/.exec(section)?.[1] ?? '';

/** A page as the site shows it: with links to other pages, and to forms for those that nobody has written. */
export function renderPage(call: Call, page: WikiPage, part: WikiPart, wiki: Wiki): string {
    const { site } = call;
    const area = `${getWikiContext(wiki)}/mod_wiki/attachments/${part.id}`;

    return linkEntries(call, wiki.course, call.html(page.content, area))
        .split(SECTION)
        .map(section =>
            section.replace(
                /<h3>(.*?)<\/h3>/,
                (heading, title: string) =>
                    `${heading}<a href="edit.php?pageid=${page.id}&amp;section=${encodeURIComponent(title)}">[edit]</a>`,
            ),
        )
        .join('')
        .replace(/\[\[(.+?)\]\]/g, (_, title: string) => {
            const target = site.rows(wikiPages).first({ subwiki: part.id, title });
            const url = target
                ? `${site.url}/mod/wiki/view.php?pageid=${target.id}`
                : `${site.url}/mod/wiki/create.php?swid=${part.id}&amp;title=${encodeURIComponent(title)}&amp;action=new`;

            return `<a href="${url}">${title}</a>`;
        });
}

defineTagArea('mod_wiki/wiki_pages', call =>
    call.site
        .rows(wikiPages)
        .all.filter(({ tags }) => tags?.length)
        .flatMap(({ id, tags = [], title }) => {
            try {
                const { wiki } = getPageFor(call, id);

                return [
                    {
                        tags,
                        name: title,
                        url: `${call.site.url}/mod/wiki/view.php?pageid=${id}`,
                        details: call.html(wiki.name),
                    },
                ];
            } catch {
                // It isn't for everybody.
                return [];
            }
        }),
);
