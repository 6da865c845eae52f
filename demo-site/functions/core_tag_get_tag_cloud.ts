/*
 * Builds a tag cloud from the tags and their use counts. The tags are filtered, ranked by count
 * and cut to the limit, and what remains is put in order of name. Sizes are relative to the most
 * used tag shown, while the total also counts the matching tags beyond the limit.
 */
import { defineFunction } from '../kit/function';
import { countTags } from '../kit/tags';
import { bool, int, list, oneOf, text } from '../kit/types';

/**
 * Size given to the most used tag shown; the others are scaled down from it.
 */
const LARGEST = 20;

export default defineFunction({
    parameters: {
        tagcollid: int().default(0),
        isstandard: bool().default(false),
        limit: int().default(150),
        sort: oneOf('id', 'name', 'rawname', 'count', 'flag', 'isstandard', 'tagcollid').default('name'),
        search: text().default(''),
        fromctx: int().default(0),
        ctx: int().default(0),
        rec: bool().default(true),
    },
    answer: {
        tags: list({
            name: text(),
            viewurl: text(),
            flag: bool().optional(),
            isstandard: bool(),
            count: int(),
            size: int(),
        }),
        tagscount: int(),
        totalcount: int(),
    },
    run({ tagcollid, isstandard, limit, search, fromctx }, call) {
        // A collection of 0 and an unset standard flag each switch their filter off. The search
        // text is lowered, but tag.name is compared as stored.
        const found = [...countTags(call)]
            .filter(([tag]) => !tagcollid || tag.collection === tagcollid)
            .filter(([tag]) => !isstandard || tag.isstandard)
            .filter(([tag]) => tag.name.includes(search.toLowerCase()))
            .sort(([, a], [, b]) => b - a);
        // The cut has to come before sorting by name, or the limit would keep the first names
        // instead of the most used tags.
        const shown = found.slice(0, limit).sort(([a], [b]) => a.name.localeCompare(b.name));
        const most = Math.max(...shown.map(([, count]) => count));

        // With a highest count of 12, a tag used 3 times gets size 3 / 12 * 20 = 5. When no tag is
        // left, nothing is mapped and the highest count goes unused.
        return {
            tags: shown.map(([tag, count]) => ({
                name: tag.rawname,
                viewurl: `${call.site.url}/tag/index.php?${new URLSearchParams({
                    tc: String(tag.collection),
                    tag: tag.rawname,
                    ...(fromctx && { from: String(fromctx) }),
                })}`,
                isstandard: tag.isstandard,
                count,
                size: Math.round((count / most) * LARGEST),
            })),
            tagscount: shown.length,
            totalcount: found.length,
        };
    },
});
