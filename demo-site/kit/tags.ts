import { TAG_FEED_CLASSES, type TagItem } from '../../src/core/site-protocol/tag';
import type { Site } from '../site';
import type { Call } from './call';
import { contextId } from './contexts';
import { defineTable } from './table';
import { bool, int, text } from './types';

interface Tag {
    id: number;
    name: string;
    rawname: string;
    isstandard: boolean;
    collection: number;
}

/** A tag comes into being when somebody uses it. Its collection is one of `content/tags.ts`. */
const tags = defineTable<Tag>('tag', () =>
    ['Birds', 'Field work'].map((rawname, index) => ({
        id: index + 1,
        name: rawname.toLowerCase(),
        rawname,
        isstandard: true,
        collection: 1,
    })),
);

/** Something with tags, as the list of a tag shows it. */
export interface TaggedThing {
    /** As people wrote them. */
    tags: string[];

    /** HTML */
    name: string;
    url: string;
    details?: string;

    /** Who made it. */
    author?: { url: string; picture: string };
    icon?: string;
}

interface TagArea<Thing extends Pick<TaggedThing, 'tags'> = TaggedThing> {
    /** Those that the caller may see. */
    getThings(call: Call): Thing[];
    draw(things: Thing[]): string;
}

const areas = new Map<string, TagArea>();

/** Makes a kind of things known that can have tags: "mod_forum/forum_posts". */
export function defineTagArea(type: string, getThings: TagArea['getThings']): void;
/** @param draw For kinds that the site doesn't show in the usual list. */
export function defineTagArea<Thing extends Pick<TaggedThing, 'tags'>>(
    type: string,
    getThings: TagArea<Thing>['getThings'],
    draw: TagArea<Thing>['draw'],
): void;
export function defineTagArea(type: string, getThings: TagArea['getThings'], draw = drawFeed): void {
    areas.set(type, { getThings, draw });
}

/** In a lasting order: a kind's id is its place. */
export const getTagAreas = (): { id: number; type: string; area: TagArea }[] =>
    [...areas.keys()].sort().map((type, index) => ({ id: index + 1, type, area: areas.get(type)! }));

export function getTag(site: Site, rawname: string): Tag {
    const name = rawname.toLowerCase();
    const rows = site.rows(tags);

    return rows.first({ name }) ?? rows.add({ name, rawname, isstandard: false, collection: 1 });
}

/** How often each tag is used, as far as the caller can see. */
export function countTags(call: Call): Map<Tag, number> {
    const counts = new Map<Tag, number>();

    for (const rawname of getTagAreas().flatMap(({ area }) => area.getThings(call).flatMap(thing => thing.tags))) {
        const tag = getTag(call.site, rawname);
        counts.set(tag, (counts.get(tag) ?? 0) + 1);
    }

    return counts;
}

export const tagRecord = {
    id: int(),
    name: text(),
    rawname: text(),
    isstandard: bool(),
    tagcollid: int(),
    taginstanceid: int(),
    taginstancecontextid: int(),
    itemid: int(),
    ordering: int(),
    flag: int(),
};

/** The tags of something, for the answers of functions: `tags: list(tagRecord)`. */
export function describeTags(site: Site, rawnames: string[], itemid: number, context = contextId('system')) {
    return rawnames.map((rawname, ordering): TagItem & { itemid: number; ordering: number } & Required<TagItem> => {
        const { id, name, isstandard, collection } = getTag(site, rawname);

        return {
            id,
            name,
            rawname,
            isstandard,
            tagcollid: collection,
            taginstanceid: itemid * 100 + id,
            taginstancecontextid: context,
            itemid,
            ordering,
            flag: 0,
        };
    });
}

function drawFeed(things: TaggedThing[]): string {
    const { list, picture, heading, details } = TAG_FEED_CLASSES;
    const items = things.map(
        thing => `<li class="media">
            <div class="${picture}">${
                thing.author
                    ? `<a href="${thing.author.url}"><img src="${thing.author.picture}" alt=""></a>`
                    : thing.icon
                      ? `<img src="${thing.icon}" alt="">`
                      : ''
            }</div>
            <div class="media-body">
                <div class="${heading}"><a href="${thing.url}">${thing.name}</a></div>
                <div class="${details}">${thing.details ?? ''}</div>
            </div></li>`,
    );

    return `<ul class="${list} media-list">${items.join('')}</ul>`;
}
