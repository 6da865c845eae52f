/*
 * Gives the main menu its blog item, shown if the current site has the blog enabled.
 */
import { Injectable } from '@angular/core';
import type { MainMenuHandler, MainMenuHandlerData } from '@core/features/mainmenu/services/mainmenu-delegate';
import { makeSingleton } from '@core/singletons/singletons';
import { isBlogEnabled } from '../../enabled';

/** Puts the site's blog into the main menu. */
@Injectable({ providedIn: 'root' })
export class AddonBlogMainMenuHandlerService implements MainMenuHandler {
    /**
     * The blog's route takes its path from this constant, but the index link handler spells out
     * `blog` in its paths, so a change here has to be made there too.
     */
    static readonly PAGE_NAME = 'blog';

    readonly name = 'AddonBlog';
    readonly priority = 500;

    isEnabled(): boolean {
        return isBlogEnabled();
    }

    getDisplayData(): MainMenuHandlerData {
        return {
            icon: 'far-newspaper',
            title: 'addon.blog.siteblogheading',
            page: AddonBlogMainMenuHandlerService.PAGE_NAME,
            class: 'addon-blog-handler',
        };
    }
}

export const AddonBlogMainMenuHandler = makeSingleton(AddonBlogMainMenuHandlerService);
