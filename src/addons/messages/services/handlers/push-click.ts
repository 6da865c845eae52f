/*
 * Leads from a tap on a push about messages to the right page. handles picks the pushes, and
 * handleClick turns their data into a path: the contact requests, a conversation by its id, the
 * other person, or else just the messages. Ids and types pass through Number, so digits in strings
 * work as well.
 */
import { Injectable } from '@angular/core';
import type { PushClickHandler, PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CONTACT_REQUEST_PUSH, CONVERSATION_TYPES } from '@core/site-protocol/messages';
import { makeSingleton } from '@core/singletons/singletons';
import { isFalseOrZero } from '@core/utils/values';
import { CONTACTS_PAGE_NAME, MESSAGES_FEATURE, MESSAGES_PAGE_NAME } from '../../constants';

/** Opens the conversation that a message belongs to. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesPushClickHandlerService implements PushClickHandler {
    readonly name = 'AddonMessagesPushClickHandler';
    readonly priority = 200;
    readonly featureName = MESSAGES_FEATURE;

    async handles({ notif, name }: PushNotificationData): Promise<boolean> {
        return isFalseOrZero(notif) || name === CONTACT_REQUEST_PUSH;
    }

    async handleClick({ site, name, convid, conversationtype, userfromid }: PushNotificationData): Promise<void> {
        const isGroup = Number(conversationtype) === CONVERSATION_TYPES.GROUP;
        let page = '';

        if (name === CONTACT_REQUEST_PUSH) {
            page = `/${CONTACTS_PAGE_NAME}`;
        } else if (Number(convid)) {
            // A convid of 0, also as a string, does not get here and leaves the choice to the
            // sender below.
            page = `/discussion/${Number(convid)}`;
        } else if (!isGroup && Number(userfromid) > 0) {
            // Not for groups, where the sender's id would lead to a private conversation. A group
            // push without a convid opens the messages themselves.
            page = `/discussion/user/${Number(userfromid)}`;
        }

        await CoreNavigator.navigateToSitePath(MESSAGES_PAGE_NAME + page, {
            params: { requests: name === CONTACT_REQUEST_PUSH || undefined },
            siteId: site,
            preferCurrentTab: false,
        });
    }
}

export const AddonMessagesPushClickHandler = makeSingleton(AddonMessagesPushClickHandlerService);
