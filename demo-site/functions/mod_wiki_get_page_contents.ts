/*
 * Gives a wiki page for reading: its rendered content, its tags and whether the caller may edit
 * it. getPageFor finds the page together with the wiki and the part of it that the page is in, and
 * the answer draws on all three.
 */
import { isTeacher } from '../kit/access';
import { defineFunction } from '../kit/function';
import { describeTags, tagRecord } from '../kit/tags';
import { bool, int, list, record, text, warnings } from '../kit/types';
import { getPageFor, getWikiContext, renderPage } from '../kit/wiki';

export default defineFunction({
    parameters: { pageid: int() },
    answer: {
        page: record({
            id: int(),
            wikiid: int(),
            subwikiid: int(),
            groupid: int(),
            userid: int(),
            title: text(),
            cachedcontent: text(),
            contentformat: int(),
            caneditpage: bool(),
            version: int(),
            tags: list(tagRecord).optional(),
        }),
        warnings: warnings(),
    },
    run({ pageid }, call) {
        const { page, part, wiki } = getPageFor(call, pageid);

        // A part without a user isn't anybody's own, so whoever gets this far may edit its pages.
        // In a part that has one, only that user and teachers of the course may.
        return {
            page: {
                ...{ id: page.id, wikiid: wiki.id, subwikiid: part.id, groupid: part.group, userid: part.user },
                title: call.name(page.title),
                cachedcontent: renderPage(call, page, part, wiki),
                contentformat: 1,
                caneditpage: !part.user || part.user === call.user.id || isTeacher(call.site, call.user, wiki.course),
                version: page.version,
                tags: describeTags(call.site, page.tags ?? [], page.id, getWikiContext(wiki)),
            },
            warnings: [],
        };
    },
});
