/*
 * Turns web links to the blog into navigation within the app. The query's ids are renamed to the
 * params that the entries page reads, and whether any is present decides which route opens.
 * Availability is checked for the site that the link belongs to, which need not be the current
 * one.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';

/** Opens the blog, or the entries that a link chooses. */
@Injectable({ providedIn: 'root' })
export class AddonBlogIndexLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'AddonBlogIndexLinkHandler';
    override featureName = 'CoreMainMenuDelegate_AddonBlog';
    override pattern = /\/blog\/index\.php/;

    override getActions(_siteIds: string[], _url: string, link: Record<string, string>): ContentLinkAction[] {
        const params = {
            userId: link['userid'],
            courseId: link['courseid'],
            cmId: link['modid'],
            entryId: link['entryid'],
            groupId: link['groupid'],
            tagId: link['tagid'],
        };
        // A link with `userid=5` opens `blog/entries`, the page that can lie on top of the blog;
        // one without any of these ids opens `blog` itself.
        const isFiltered = Object.values(params).some(Boolean);

        return [
            {
                action: siteId =>
                    CoreNavigator.navigateToSitePath(isFiltered ? 'blog/entries' : 'blog', { params, siteId }),
            },
        ];
    }

    override async isEnabled(siteId: string): Promise<boolean> {
        // Imported here so that registering the handler doesn't load the blog service.
        const { AddonBlog } = await import('../blog');

        return AddonBlog.isPluginEnabled(siteId);
    }
}

export const AddonBlogIndexLinkHandler = makeSingleton(AddonBlogIndexLinkHandlerService);
