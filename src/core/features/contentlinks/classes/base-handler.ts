/*
 * Supplies the defaults for link handlers: no actions, enabled for each site, and no address
 * recognised until a subclass sets a pattern.
 */
import type { ContentLinkAction, ContentLinkHandler } from '../services/contentlinks-delegate';

/** Base of the handlers of links: they say what they recognise and what they do. */
export class CoreContentLinksHandlerBase implements ContentLinkHandler {
    name = 'CoreContentLinksHandlerBase';
    priority = 0;
    featureName?: string;
    pattern?: RegExp;

    getActions(
        _siteIds: string[],
        _url: string,
        _params: Record<string, string>,
        _courseId?: number,
        _data?: unknown,
    ): ContentLinkAction[] | Promise<ContentLinkAction[]> {
        return [];
    }

    getSiteUrl(url: string): string | undefined {
        // The match has to begin where the site's own address ends: a pattern starting with
        // "/mod/" that matches at index 22 yields the first 22 characters.
        const position = this.pattern ? url.search(this.pattern) : -1;

        return position >= 0 ? url.substring(0, position) : undefined;
    }

    async isEnabled(
        _siteId: string,
        _url: string,
        _params: Record<string, string>,
        _courseId?: number,
    ): Promise<boolean> {
        return true;
    }
}
