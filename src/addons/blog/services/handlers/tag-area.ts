/*
 * Makes blog entries appear among the items of a tag. `parseContent` turns the area's content into
 * items, and `getComponent` supplies the feed component for them; both import shared tag code on
 * demand, as nothing in the format is peculiar to blogs.
 */
import { Injectable, type Type } from '@angular/core';
import type { TagAreaHandler } from '@core/features/tag/services/tag-area-delegate';
import { makeSingleton } from '@core/singletons/singletons';
import { BLOG_TAG_AREA } from '@core/site-protocol/blog';
import { isBlogEnabled } from '../../enabled';

/** Lists entries by their tags. */
@Injectable({ providedIn: 'root' })
export class AddonBlogTagAreaHandlerService implements TagAreaHandler {
    readonly name = 'AddonBlogTagAreaHandler';
    /**
     * Has to match the area's type as the site names it, hence the shared constant.
     */
    readonly type = BLOG_TAG_AREA;

    isEnabled(): boolean {
        return isBlogEnabled();
    }

    async parseContent(content: string): Promise<unknown[]> {
        const { CoreTagHelper } = await import('@core/features/tag/services/tag-helper');

        return CoreTagHelper.parseFeedContent(content);
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('@core/features/tag/components/tag-feed/tag-feed')).CoreTagFeedComponent;
    }
}

export const AddonBlogTagAreaHandler = makeSingleton(AddonBlogTagAreaHandlerService);
