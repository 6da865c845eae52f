/*
 * Turns the list that a site has drawn into plain items for the app's own list. Each row is read
 * on its own, by the class names agreed with the site, and rows without a heading are dropped.
 * Content without such a list gives an empty array, which makes the area count as one that can't
 * be shown.
 */
import { Injectable } from '@angular/core';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { makeSingleton } from '@core/singletons/singletons';
import { TAG_FEED_CLASSES } from '@core/site-protocol/tag';
import type { TagFeedItem } from './types';

const { list, picture, heading, details } = TAG_FEED_CLASSES;

/** Understands what a site draws of things with a tag. */
@Injectable({ providedIn: 'root' })
export class CoreTagHelperProvider {
    /** Reads the list that most kinds of things have in common. */
    async parseFeedContent(content: string): Promise<TagFeedItem[]> {
        // Only direct children count, so a plain list nested in a row adds no rows.
        const rows = CoreTextUtils.convertToElement(content).querySelectorAll(`.${list} > li`);
        const items = await Promise.all([...rows].map(readItem));

        return items.filter(item => item.heading);
    }
}

async function readItem(row: Element): Promise<TagFeedItem> {
    const readText = (name: string): Promise<string> => getPlainName(row.querySelector(`.${name}`)?.innerHTML);
    const image = row.querySelector(`.${picture} img`);

    // Attributes that aren't there become undefined instead of null. A picture is a portrait if a
    // link around it leads to a user: one within a link to "/user/view.php?id=4" is, one without a
    // link isn't.
    return {
        heading: await readText(heading),
        url: row.querySelector(`.${heading} a`)?.getAttribute('href') ?? undefined,
        details: (await readText(details)) || undefined,
        pictureUrl: image?.getAttribute('src') ?? undefined,
        isPortrait: !!image?.closest('a[href*="/user/"]'),
    };
}

export const CoreTagHelper = makeSingleton(CoreTagHelperProvider);
