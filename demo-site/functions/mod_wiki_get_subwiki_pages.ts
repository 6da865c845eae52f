/*
 * Answers with the pages of one part of a wiki, sorted by title. The wiki is looked up first,
 * since the part for the group and user is found within it, and the part's id then selects the
 * page rows. Rendering, tags and the mark of the first page draw on the same wiki and part.
 */
import { wikiPages } from '../content/activities/wiki';
import { defineFunction } from '../kit/function';
import { describeTags, tagRecord } from '../kit/tags';
import { bool, int, list, oneOf, record, text, warnings } from '../kit/types';
import { getPart, getWikiContext, getWikiFor, renderPage } from '../kit/wiki';

export default defineFunction({
    parameters: {
        wikiid: int(),
        groupid: int().default(-1),
        userid: int().default(0),
        options: record({
            sortby: text().default('title'),
            sortdirection: oneOf('ASC', 'DESC').default('ASC'),
            includecontent: int().default(1),
        }).default({ sortby: 'title', sortdirection: 'ASC', includecontent: 1 }),
    },
    answer: {
        pages: list({
            id: int(),
            subwikiid: int(),
            title: text(),
            timecreated: int(),
            timemodified: int(),
            timerendered: int(),
            userid: int(),
            pageviews: int(),
            readonly: int(),
            caneditpage: bool(),
            firstpage: bool(),
            cachedcontent: text().optional(),
            contentformat: int().optional(),
            contentsize: int().optional(),
            tags: list(tagRecord).optional(),
        }),
        warnings: warnings(),
    },
    run({ wikiid, groupid, userid, options }, call) {
        const { site } = call;
        const wiki = getWikiFor(call, wikiid);
        const part = getPart(call, wiki, groupid, userid);
        // Factor for the comparison below: with -1, a negative result for 'A' against 'B' becomes
        // positive, so 'B' comes first.
        const direction = options.sortdirection === 'ASC' ? 1 : -1;

        // The single stored time, modified, fills all three time fields. The first page is
        // recognised by its stored title, before call.name changes it for output. With
        // includecontent 0, the spread of 0 adds nothing, so cachedcontent and contentformat are
        // absent, while contentsize is still given. It counts UTF-8 bytes, not characters: 'é'
        // counts as 2.
        return {
            pages: site
                .rows(wikiPages)
                .where({ subwiki: part.id })
                .sort((first, second) => direction * first.title.localeCompare(second.title))
                .map(page => ({
                    ...{ id: page.id, subwikiid: part.id, title: call.name(page.title), userid: page.user },
                    ...{ timecreated: page.modified, timemodified: page.modified, timerendered: page.modified },
                    ...{ pageviews: 1, readonly: 0, caneditpage: true },
                    firstpage: page.title === wiki.firstpagetitle,
                    contentsize: Buffer.byteLength(page.content),
                    ...(options.includecontent && {
                        cachedcontent: renderPage(call, page, part, wiki),
                        contentformat: 1,
                    }),
                    tags: describeTags(site, page.tags ?? [], page.id, getWikiContext(wiki)),
                })),
            warnings: [],
        };
    },
});
