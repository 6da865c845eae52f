/*
 * Puts a button into user profiles that opens the conversation with that person. Three checks
 * decide whether it is there: the site's messaging switch, the place where it would be shown, and
 * whether the profile is somebody else's. The action goes by the person's id, so it needs no id of
 * a conversation.
 */
import { Injectable } from '@angular/core';
import {
    CoreUserDelegateContext,
    CoreUserDelegateService,
    type ProfileHandler,
    type ProfileHandlerData,
    type ProfileUser,
} from '@core/features/user/services/user-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { MESSAGES_PAGE_NAME } from '../../constants';

/** Leads from somebody's profile to the conversation with them. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesSendMessageUserHandlerService implements ProfileHandler {
    readonly name = 'AddonMessages:sendMessage';
    readonly priority = 1000;
    readonly type = CoreUserDelegateService.TYPE_COMMUNICATION;
    readonly cacheEnabled = true;

    async isEnabled(): Promise<boolean> {
        return !!CoreSites.getCurrentSite()?.canUseAdvancedFeature('messaging');
    }

    async isEnabledForContext(context: CoreUserDelegateContext): Promise<boolean> {
        return context !== CoreUserDelegateContext.USER_MENU;
    }

    async isEnabledForUser({ id }: ProfileUser): Promise<boolean> {
        // Nobody gets a button for writing to themselves.
        return id !== CoreSites.getCurrentSiteUserId();
    }

    getDisplayData(): ProfileHandlerData {
        return {
            icon: 'fas-paper-plane',
            title: 'addon.messages.message',
            class: 'addon-messages-send-message-handler',
            action: async (event, { id }) => {
                event.preventDefault();
                // The action does all the work itself, so neither the default nor listeners
                // further out should react to the same click.
                event.stopPropagation();
                // For the person with id 4, the path ends in discussion/user/4.
                await CoreNavigator.navigateToSitePath(`/${MESSAGES_PAGE_NAME}/discussion/user/${id}`, {
                    params: { showKeyboard: true },
                });
            },
        };
    }
}

export const AddonMessagesSendMessageUserHandler = makeSingleton(AddonMessagesSendMessageUserHandlerService);
