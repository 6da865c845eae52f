/*
 * Turns the HTML of a tag's user area into a list of people, and names the component that shows
 * it. The server's markup can hold several links for one person, so parseContent gathers them by
 * user id before it returns anybody.
 */
import { Injectable, type Type } from '@angular/core';
import type { TagAreaHandler } from '@core/features/tag/services/tag-area-delegate';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { USER_TAG_AREA } from '@core/site-protocol/user';

export interface TaggedUser {
    id: number;
    fullname: string;
    profileimageurl?: string;
}

/**
 * The id must follow the question mark or an ampersand directly: "?course=1&id=4" gives 4, while
 * "?courseid=4" doesn't match.
 */
const PROFILE_LINK = /\/user\/(?:view|profile)\.php\?(?:.*&)?id=(\d+)/;

@Injectable({ providedIn: 'root' })
export class CoreUserTagAreaHandlerService implements TagAreaHandler {
    readonly name = 'CoreUserTagAreaHandler';
    readonly type = USER_TAG_AREA;

    isEnabled(): boolean {
        return true;
    }

    /** People are links to their profiles: one with the picture, one with the name, or one with both. */
    parseContent(content: string): TaggedUser[] {
        const users = new Map<number, TaggedUser>();

        for (const link of CoreTextUtils.convertToElement(content).querySelectorAll('a')) {
            // A link that doesn't match gives Number(undefined), which is NaN, so it is skipped
            // just like id 0.
            const id = Number(PROFILE_LINK.exec(link.getAttribute('href') ?? '')?.[1]);
            if (!id) {
                continue;
            }

            const user = users.get(id) ?? { id, fullname: '' };
            const picture = link.querySelector('img')?.getAttribute('src');

            // The first text that isn't blank stays. A link with only a picture has no text, so a
            // later link can still give the name.
            user.fullname ||= link.textContent?.trim() ?? '';
            if (picture) {
                user.profileimageurl = picture;
            }
            users.set(id, user);
        }

        // Somebody with a picture but no name is left out. The others keep the order of their
        // first links.
        return [...users.values()].filter(({ fullname }) => fullname);
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../components/tag-area/tag-area')).CoreUserTagAreaComponent;
    }
}

export const CoreUserTagAreaHandler = makeSingleton(CoreUserTagAreaHandlerService);
