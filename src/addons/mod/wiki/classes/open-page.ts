import { Md5 } from 'ts-md5';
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

/** What the form of a wiki is for: a page that exists, one of its sections, or a new page. */
export interface WikiFormParams extends SubwikiKey {
    pageId?: number;
    section?: string;

    /** Of a page that the site may not have yet. Without one its writer chooses it. */
    pageTitle?: string;
}

/** Opens the form for a page. Each has a path of its own: the form of another page may lie below. */
export function openWikiForm(
    { courseId, cmId }: { courseId: number; cmId: number },
    params: WikiFormParams,
    siteId?: string,
): Promise<boolean> {
    const { PAGE_NAME } = AddonModWikiModuleHandlerService;
    const { pageId, section } = params;
    // Links know less of the part of the wiki that a page is in.
    const name = Md5.hashStr(JSON.stringify(pageId ? { pageId, section } : params));
    const path = `${PAGE_NAME}/${courseId}/${cmId}/edit/${name}`;

    return CoreNavigator.navigateToSitePath(path, { params: { ...params }, siteId });
}
