/*
 * Stores a contact request from the caller to another user and answers it, unless the two are
 * contacts already.
 */
import { relations } from '../content/conversations';
import { defineFunction } from '../kit/function';
import { areContacts, requireOwn } from '../kit/messages';
import { int, record, warnings } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), requesteduserid: int() },
    answer: {
        request: record({ id: int(), userid: int(), requesteduserid: int(), timecreated: int() }).optional(),
        warnings: warnings(),
    },
    run({ userid, requesteduserid }, call) {
        const { site, user } = call;

        requireOwn(call, userid);
        // Has to come before the request is stored, or contacts would get a request as well. The
        // answer then has a warning and leaves out the optional request.
        if (areContacts(site, user.id, requesteduserid)) {
            return {
                warnings: [{ item: 'user', warningcode: 'cannotcreatecontactrequest', message: 'You are contacts.' }],
            };
        }

        const asked = { kind: 'request', from: user.id, to: site.users.get(requesteduserid).id } as const;
        // The id of the stored relation serves as the id of the request.
        const { id } = site.rows(relations).put(asked, asked);

        return {
            request: { id, userid: user.id, requesteduserid, timecreated: Math.floor(Date.now() / 1000) },
            warnings: [],
        };
    },
});
