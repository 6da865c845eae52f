/*
 * Puts a button on profiles that opens a mailto link: the user delegate awaits isEnabledForUser
 * first, calls getDisplayData only after a yes, and the action reads the address when the button
 * is pressed.
 */
import { Injectable } from '@angular/core';
import { CoreSites } from '@core/services/sites';
import { CoreUtils } from '@core/services/utils/utils';
import { makeSingleton } from '@core/singletons/singletons';
import {
    CoreUserDelegateService,
    type ProfileHandler,
    type ProfileHandlerData,
    type ProfileUser,
} from '../user-delegate';

/** Offers to write an e-mail to others. */
@Injectable({ providedIn: 'root' })
export class CoreUserProfileMailHandlerService implements ProfileHandler {
    readonly name = 'CoreUserProfileMail';
    readonly priority = 700;
    readonly type = CoreUserDelegateService.TYPE_COMMUNICATION;
    /**
     * The delegate asks again for each list it works out, so a changed address counts without a
     * profile refresh.
     */
    readonly cacheEnabled = false;

    isEnabled(): boolean {
        return true;
    }

    async isEnabledForUser(user: ProfileUser): Promise<boolean> {
        // An undefined or empty address gives false, and so does the user's own id: nobody is
        // offered to write to themselves.
        return user.id !== CoreSites.getCurrentSiteUserId() && !!user.email;
    }

    getDisplayData(): ProfileHandlerData {
        return {
            icon: 'fas-envelope',
            title: 'core.user.sendemail',
            class: 'core-user-profile-mail',
            action: (event, { email }) => {
                event.preventDefault();
                event.stopPropagation();
                void CoreUtils.openInBrowser(`mailto:${email}`, { showBrowserWarning: false });
            },
        };
    }
}

export const CoreUserProfileMailHandler = makeSingleton(CoreUserProfileMailHandlerService);
