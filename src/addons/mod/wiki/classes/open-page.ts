import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { AddonModWikiModuleHandlerService } from '../services/handlers/module';
import type { SubwikiKey } from '../services/types';

/** What a screen of a wiki shows. Without a page it is the first one. */
export interface WikiPageParams extends SubwikiKey {
    pageId?: number;

    /** Names pages that the site doesn't have yet, too. */
    pageTitle?: string;

    /** "map" opens the list of all pages. */
    action?: string;
}

/** Opens a page of a wiki as a screen of its own, also when another one shows the same. */
export function openWikiPage(
    { courseId, cmId }: { courseId: number; cmId: number },
    params: WikiPageParams,
    options: NavigationOptions = {},
): Promise<boolean> {
    const { PAGE_NAME } = AddonModWikiModuleHandlerService;
    // Only a path that differs makes another screen.
    const path = `${PAGE_NAME}/${courseId}/${cmId}/page/${Date.now().toString(36)}`;

    return CoreNavigator.navigateToSitePath(path, {
        ...options,
        ...(options.replace ? { animated: false } : {}),
        params: { ...params },
    });
}
