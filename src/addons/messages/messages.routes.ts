/*
 * Builds the routes below the messages tab. Every list can lead to a conversation: on tablets as a
 * child route, drawn beside the list, on phones as a page of its own under the list's path.
 * Conversations can also be reached without a list. An empty path ends at the list that suits the
 * site, with or without group conversations.
 */
import type { Injector } from '@angular/core';
import type { Route, Routes, UrlMatcher } from '@angular/router';
import { CoreScreen } from '@core/services/screen';
import { buildTabMainRoutes, conditionalRoutes, matchPath } from '@core/utils/routes';
import {
    CONTACTS_PAGE_NAME,
    OLD_CONTACTS_PAGE_NAME,
    SEARCH_PAGE_NAME,
    CONVERSATIONS_PAGE_NAME,
    DISCUSSIONS_PAGE_NAME,
    MESSAGES_PAGE_NAME,
} from './constants';
import { AddonMessages } from './services/messages';

/** Lists of people or conversations, with the way to a conversation beside or behind each. */
const LISTS: Route[] = [
    {
        path: CONVERSATIONS_PAGE_NAME,
        loadComponent: async () =>
            (await import('./pages/group-conversations/group-conversations')).AddonMessagesGroupConversationsPage,
        data: { mainMenuTabRoot: MESSAGES_PAGE_NAME },
    },
    {
        path: DISCUSSIONS_PAGE_NAME,
        loadComponent: async () =>
            (await import('./pages/discussions-35/discussions-35')).AddonMessagesDiscussions35Page,
        data: { mainMenuTabRoot: MESSAGES_PAGE_NAME },
    },
    {
        path: CONTACTS_PAGE_NAME,
        loadComponent: async () => (await import('./pages/contacts/contacts')).AddonMessagesContactsPage,
    },
    {
        path: OLD_CONTACTS_PAGE_NAME,
        loadComponent: async () => (await import('./pages/contacts-35/contacts-35')).AddonMessagesContacts35Page,
    },
    {
        path: SEARCH_PAGE_NAME,
        loadComponent: async () => (await import('./pages/search/search')).AddonMessagesSearchPage,
    },
];

/** An id is a number: above a person's messages there is no conversation called "user". */
const matchIds =
    (path: string): UrlMatcher =>
    (segments, group, route) => {
        const match = matchPath(path, segments, group, route);

        // The last segment matched is the id. For "discussion/12" it gives 12 and the match
        // stands; "discussion/user" gives NaN, and an id of 0 is falsy, so both count as no match
        // and the router tries the next route.
        return match && Number(match.consumed.at(-1)?.path) ? match : null;
    };

/**
 * `path` is put before both patterns: "contacts/" makes "contacts/discussion/:conversationId",
 * while the empty default keeps them relative to the parent route.
 */
const buildDiscussionRoutes = (path = ''): Routes =>
    ['discussion/user/:userId', 'discussion/:conversationId'].map(page => ({
        matcher: matchIds(path + page),
        loadComponent: async () => (await import('./pages/discussion/discussion')).AddonMessagesDiscussionPage,
    }));

export function buildRoutes(injector: Injector): Routes {
    // The router takes the first route that matches, so the redirect for sites without group
    // messaging must precede the general one to the conversations. The conditions are passed as
    // functions, not as values read once while this list is built.
    return [
        ...LISTS.map(list => ({
            ...list,
            children: conditionalRoutes(buildDiscussionRoutes(), () => CoreScreen.isTablet),
        })),
        ...LISTS.flatMap(({ path }) => conditionalRoutes(buildDiscussionRoutes(`${path}/`), () => CoreScreen.isMobile)),
        ...buildDiscussionRoutes(),
        ...conditionalRoutes(
            [{ path: '', pathMatch: 'full', redirectTo: DISCUSSIONS_PAGE_NAME }],
            () => !AddonMessages.isGroupMessagingEnabled(),
        ),
        ...buildTabMainRoutes(injector, { redirectTo: CONVERSATIONS_PAGE_NAME, pathMatch: 'full' }),
    ];
}
