/*
 * Provides the entry in the user menu that opens the private files page. It is registered with the
 * user delegate when the app starts, and shows up in no other context than that menu. The entry
 * names no root, so the page itself picks the user's own files or those of the site.
 */
import { Injectable } from '@angular/core';
import {
    CoreUserDelegateContext,
    CoreUserDelegateService,
    type ProfileHandler,
    type ProfileHandlerData,
} from '@core/features/user/services/user-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';
import { arePrivateFilesEnabled, areSiteFilesEnabled } from '../../enabled';
import { PRIVATE_FILES_PAGE_NAME } from '../../constants';

/** Leads from the user menu to the user's own files, or to those of the site. */
@Injectable({ providedIn: 'root' })
export class AddonPrivateFilesUserHandlerService implements ProfileHandler {
    readonly name = 'AddonPrivateFiles';
    readonly priority = 400;
    readonly type = CoreUserDelegateService.TYPE_NEW_PAGE;
    readonly cacheEnabled = true;

    isEnabled(): boolean {
        // One of the two is enough, as the page can show either.
        return arePrivateFilesEnabled() || areSiteFilesEnabled();
    }

    async isEnabledForContext(context: CoreUserDelegateContext): Promise<boolean> {
        return context === CoreUserDelegateContext.USER_MENU;
    }

    getDisplayData(): ProfileHandlerData {
        return {
            icon: 'fas-folder',
            title: 'addon.privatefiles.files',
            class: 'addon-privatefiles-handler',
            action: async event => {
                // Keeps the tap from also setting off the element's default action or a handler
                // further up.
                event.preventDefault();
                event.stopPropagation();
                await CoreNavigator.navigateToSitePath(PRIVATE_FILES_PAGE_NAME);
            },
        };
    }
}

/**
 * The single instance that the feature registers.
 */
export const AddonPrivateFilesUserHandler = makeSingleton(AddonPrivateFilesUserHandlerService);
