/*
 * Turns links to the site's messaging page into actions that open the matching page of the app.
 * There is a handler for the plain page, one for a conversation and one for contact requests.
 * Their shared base ties them to the messaging feature and to its switch on the site. A shared
 * helper builds the single action that each of them returns.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { MESSAGES_PAGE } from '@core/site-protocol/messages';
import { makeSingleton } from '@core/singletons/singletons';
import { CONTACTS_PAGE_NAME, MESSAGES_FEATURE, MESSAGES_PAGE_NAME } from '../../constants';

/**
 * Goes into regular expressions, where a bare dot would match any character.
 */
const PAGE = MESSAGES_PAGE.replace('.', '\\.');
/**
 * The site's id comes in only when the action runs, so the action works for whichever account it
 * is called with.
 */
const open = (path: string, params?: NavigationOptions['params']): ContentLinkAction[] => [
    { action: siteId => CoreNavigator.navigateToSitePath(path, { params, siteId, preferCurrentTab: false }) },
];

/** Base of the links into the messages. Where the site has switched messaging off, they open in the browser. */
class MessagesLinkHandler extends CoreContentLinksHandlerBase {
    override featureName = MESSAGES_FEATURE;

    /**
     * Asks the site that the link is for, which need not be the current one.
     */
    override async isEnabled(siteId: string): Promise<boolean> {
        return (await CoreSites.getSite(siteId)).canUseAdvancedFeature('messaging');
    }
}

/** Opens the messages. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesIndexLinkHandlerService extends MessagesLinkHandler {
    override name = 'AddonMessagesIndexLinkHandler';
    /**
     * The lookahead turns down addresses that have id, convid or view among their parameters. With
     * ?id=5 after the page, this handler stays out of it.
     */
    override pattern = new RegExp(`${PAGE}(?!.*[?&](id|convid|view)=)`);

    override getActions(): ContentLinkAction[] {
        return open(MESSAGES_PAGE_NAME);
    }
}

export const AddonMessagesIndexLinkHandler = makeSingleton(AddonMessagesIndexLinkHandlerService);

/** Opens a conversation, by its id or that of the other person. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesDiscussionLinkHandlerService extends MessagesLinkHandler {
    override name = 'AddonMessagesDiscussionLinkHandler';
    override pattern = new RegExp(`${PAGE}.*[?&](id|convid)=\\d+`);

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): ContentLinkAction[] {
        // A convid wins over an id. With convid=9 the path ends in discussion/9, with nothing but
        // id=5 in discussion/user/5.
        const place = params.convid ? Number(params.convid) : `user/${Number(params.id)}`;

        return open(`${MESSAGES_PAGE_NAME}/discussion/${place}`);
    }
}

export const AddonMessagesDiscussionLinkHandler = makeSingleton(AddonMessagesDiscussionLinkHandlerService);

/** Shows who wants to be a contact. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesContactRequestLinkHandlerService extends MessagesLinkHandler {
    override name = 'AddonMessagesContactRequestLinkHandler';
    override pattern = new RegExp(`${PAGE}.*[?&]view=contactrequests`);

    override getActions(): ContentLinkAction[] {
        return open(`${MESSAGES_PAGE_NAME}/${CONTACTS_PAGE_NAME}`, { requests: true });
    }
}

export const AddonMessagesContactRequestLinkHandler = makeSingleton(AddonMessagesContactRequestLinkHandlerService);
