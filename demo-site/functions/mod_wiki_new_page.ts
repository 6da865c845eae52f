/*
 * Adds a page to a part of a wiki, creating the part's row if it has none yet. A stored subwiki
 * takes precedence over the wiki, group and user given as parameters.
 */
import { subwikis, wikiPages } from '../content/activities/wiki';
import { now } from '../kit/clock';
import { invalidParameter, refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int, text, warnings } from '../kit/types';
import { getPart, getWikiFor } from '../kit/wiki';

export default defineFunction({
    parameters: {
        title: text(),
        content: text(),
        contentformat: text().default('html'),
        subwikiid: int().optional(),
        wikiid: int().optional(),
        userid: int().optional(),
        groupid: int().optional(),
    },
    answer: { pageid: int(), warnings: warnings() },
    run({ title, content, subwikiid, wikiid, userid = 0, groupid = 0 }, call) {
        const { site, user } = call;
        // An id of 0 counts as not given, so wikiid, groupid and userid apply.
        const known = subwikiid ? site.rows(subwikis).get(subwikiid) : undefined;
        const wiki = getWikiFor(call, known?.wiki ?? wikiid ?? 0);
        const part = getPart(call, wiki, known?.group ?? groupid, known?.user ?? userid);

        if (!title.trim()) {
            throw invalidParameter('A page needs a title.');
        }

        // A part without a positive id has no row yet. It is added after the title check, so a
        // blank title leaves no empty subwiki behind.
        const { id: subwiki } =
            part.id > 0 ? part : site.rows(subwikis).add({ wiki: wiki.id, group: part.group, user: part.user });
        // Titles are unique within a subwiki, not across the wiki.
        if (site.rows(wikiPages).first({ subwiki, title })) {
            throw refusal('pageexists', 'This page already exists.');
        }

        const page = site.rows(wikiPages).add({ subwiki, title, content, version: 1, modified: now(), user: user.id });

        return { pageid: page.id, warnings: [] };
    },
});
