/*
 * Opens a profile in the app from a link to one of the site's two profile addresses, with the
 * person and course that the link gives.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';

/** Opens the profile that a link leads to: the user's own when it names nobody. */
@Injectable({ providedIn: 'root' })
export class CoreUserProfileLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'CoreUserProfileLinkHandler';
    /**
     * Asks for no parameters, so a link without an id matches as well.
     */
    override pattern = /\/user\/(view|profile)\.php/;

    override getActions(
        _siteIds: string[],
        _url: string,
        { id, course }: Record<string, string>,
        courseId?: number,
    ): ContentLinkAction[] {
        return [
            {
                action: async siteId => {
                    // A missing id becomes NaN, and 0 counts as missing too; both give the user's
                    // own id on the site chosen for the action.
                    const userId = Number(id) || (await CoreSites.getSite(siteId)).getUserId();

                    // The course in the link wins over the one passed in: `course=5` gives 5, and
                    // without it `courseId` is used, which may be undefined.
                    await CoreNavigator.navigateToSitePath('user', {
                        params: { userId, courseId: Number(course) || courseId },
                        siteId,
                    });
                },
            },
        ];
    }
}

export const CoreUserProfileLinkHandler = makeSingleton(CoreUserProfileLinkHandlerService);
