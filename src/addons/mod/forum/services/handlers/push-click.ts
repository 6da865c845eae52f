/*
 * Leaves notifications about discussions to the handler for discussion links: its pattern decides
 * whether one is accepted, and its first action opens the address. handleClick counts on there
 * being an action, so it is meant for data that handles has accepted.
 */
import { Injectable } from '@angular/core';
import type { PushClickHandler, PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreUrlUtils } from '@core/services/utils/url';
import { makeSingleton } from '@core/singletons/singletons';
import { isTrueOrOne } from '@core/utils/values';
import { AddonModForumDiscussionLinkHandler, FEATURE_NAME } from './discussion-link';

/** Opens the post that a notification is about. */
@Injectable({ providedIn: 'root' })
export class AddonModForumPushClickHandlerService implements PushClickHandler {
    readonly name = 'AddonModForumPushClickHandler';
    readonly priority = 200;
    readonly featureName = FEATURE_NAME;

    async handles({ notif, orvelacomponent, contexturl }: PushNotificationData): Promise<boolean> {
        // The address is tested last, and just for notifications of the forum.
        return isTrueOrOne(notif) && orvelacomponent === 'mod_forum' && isDiscussion(contexturl);
    }

    async handleClick({ contexturl, site }: PushNotificationData): Promise<void> {
        const url = String(contexturl);
        const [{ action }] = AddonModForumDiscussionLinkHandler.getActions([], url, CoreUrlUtils.extractUrlParams(url));

        // The action gets the site that the notification names.
        await action(site);
    }
}

export const AddonModForumPushClickHandler = makeSingleton(AddonModForumPushClickHandlerService);

/**
 * Can stand below the class, since it is first used when handles runs, after the module has
 * loaded.
 */
const isDiscussion = (url: unknown): boolean => AddonModForumDiscussionLinkHandler.pattern.test(String(url));
