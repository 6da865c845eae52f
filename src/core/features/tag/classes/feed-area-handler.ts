import type { Type } from '@angular/core';
import type { TagAreaHandler } from '../services/tag-area-delegate';
import type { TagFeedItem } from '../services/types';

/** Lists things that the site shows in its usual list of what has a tag: posts, entries, chapters. */
export class CoreTagFeedAreaHandler implements TagAreaHandler {
    /** @param type The site's component and kind of item, such as "mod_book/book_chapters". */
    constructor(
        readonly name: string,
        readonly type: string,
    ) {}

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async parseContent(content: string): Promise<TagFeedItem[]> {
        const { CoreTagHelper } = await import('../services/tag-helper');

        return CoreTagHelper.parseFeedContent(content);
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../components/tag-feed/tag-feed')).CoreTagFeedComponent;
    }
}
