/*
 * Passes the content of a tag area to the parser that feeds share, and names the component that
 * draws the result. Both are imported when they are asked for, so registering this handler doesn't
 * load them.
 */
import { Injectable, type Type } from '@angular/core';
import type { TagAreaHandler } from '@core/features/tag/services/tag-area-delegate';
import { FORUM_POST_TAG_AREA } from '@core/site-protocol/forum';
import { makeSingleton } from '@core/singletons/singletons';

/** Shows the posts that have a tag. */
@Injectable({ providedIn: 'root' })
export class AddonModForumTagAreaHandlerService implements TagAreaHandler {
    readonly name = 'AddonModForumTagAreaHandler';
    readonly type = FORUM_POST_TAG_AREA;

    isEnabled(): boolean {
        return true;
    }

    async parseContent(content: string): Promise<unknown[]> {
        const { CoreTagHelper } = await import('@core/features/tag/services/tag-helper');

        return CoreTagHelper.parseFeedContent(content);
    }

    /**
     * Resolves to the class of the component, not to an instance of it.
     */
    async getComponent(): Promise<Type<unknown>> {
        return (await import('@core/features/tag/components/tag-feed/tag-feed')).CoreTagFeedComponent;
    }
}

export const AddonModForumTagAreaHandler = makeSingleton(AddonModForumTagAreaHandlerService);
