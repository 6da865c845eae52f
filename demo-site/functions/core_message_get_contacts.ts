/*
 * Sorts the caller's contacts into those online and those offline, taking the presence from
 * describeMember and the remaining fields from the user.
 */
import { fullName } from '../content/people';
import { defineFunction } from '../kit/function';
import { describeMember, getRelated } from '../kit/messages';
import { getPictureUrl } from '../kit/people';
import { int, list, text } from '../kit/types';

const people = list({ id: int(), fullname: text(), profileimageurl: text().optional(), unread: int() });

export default defineFunction({
    parameters: {},
    answer: { online: people, offline: people, strangers: people },
    run(_, call) {
        // Within `run` this name hides the imported `list`. The comparison is strict, so a contact
        // whose isonline is undefined would land in neither group.
        const list = (isOnline: boolean) =>
            getRelated(call, 'contact')
                .filter(user => describeMember(call, user).isonline === isOnline)
                .map(user => ({
                    id: user.id,
                    fullname: fullName(user),
                    profileimageurl: getPictureUrl(call.site, user),
                    unread: 0,
                }));

        return { online: list(true), offline: list(false), strangers: [] };
    },
});
