/*
 * Finds one tag and lists the things that carry it, grouped by tag area. Each area with matches
 * gives one entry, with its things drawn as HTML and links to the neighbouring pages. Areas
 * without matches are left out, so the answer can be empty even though the tag exists.
 */
import { NO_TAGS_FOUND } from '../../src/core/site-protocol/tag';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { countTags, getTagAreas } from '../kit/tags';
import { bool, int, list, record, text } from '../kit/types';

/**
 * Number of things shown on a page of one area.
 */
const PAGE_SIZE = 5;

export default defineFunction({
    parameters: {
        tagindex: record({
            id: int().default(0),
            tag: text().default(''),
            tc: int().default(0),
            ta: int().default(0),
            excl: bool().default(false),
            from: int().default(0),
            ctx: int().default(0),
            rec: bool().default(true),
            page: int().default(0),
        }),
    },
    answer: list({
        tagid: int(),
        ta: int(),
        component: text(),
        itemtype: text(),
        nextpageurl: text().nullable(),
        prevpageurl: text().nullable(),
        exclusiveurl: text().nullable(),
        exclusivetext: text().nullable(),
        title: text(),
        content: text(),
        hascontent: int(),
        anchor: text(),
    }),
    run({ tagindex: { id, tag: wanted, ta, page } }, call) {
        // An id takes precedence over a name; the name is used only when the id is 0, and is
        // lowered before comparing.
        const tag = [...countTags(call).keys()].find(tag => (id ? tag.id === id : tag.name === wanted.toLowerCase()));

        if (!tag) {
            throw refusal(NO_TAGS_FOUND, 'No tags matching your search were found');
        }

        const url = `${call.site.url}/tag/index.php?id=${tag.id}`;

        // Inside this callback id means the area, not the requested tag, which is reached through
        // tag.id. Things list their tags by name, and those names are lowered to match.
        return getTagAreas().flatMap(({ id, type, area }) => {
            const found = area.getThings(call).filter(({ tags }) => tags.some(name => name.toLowerCase() === tag.name));
            const [component, itemtype] = type.split('/');

            // An area id of 0 asks for all areas.
            if ((ta && ta !== id) || !found.length) {
                return [];
            }

            // With 12 things, page 1 ends at 10 and has a next page, while page 2 reaches 15 and
            // is the last. An exact fit of 10 things ends with page 1, so no empty page is linked.
            const isLast = found.length <= (page + 1) * PAGE_SIZE;

            // Both links carry the area id, so turning a page narrows the answer to that area.
            // Page 0 has no previous link.
            return [
                {
                    tagid: tag.id,
                    ta: id,
                    component,
                    itemtype,
                    nextpageurl: isLast ? null : `${url}&ta=${id}&page=${page + 1}`,
                    prevpageurl: page ? `${url}&ta=${id}&page=${page - 1}` : null,
                    exclusiveurl: null,
                    exclusivetext: null,
                    title: itemtype,
                    content: call.html(area.draw(found.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE))),
                    hascontent: 1,
                    anchor: '',
                },
            ];
        });
    },
});
