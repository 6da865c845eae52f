/*
 * Starts a forum discussion by storing two linked rows: the discussion itself and its first post.
 * The right to start one is checked for the chosen group before either row is written, and
 * attachments are saved last.
 */
import { FORUM_ALL_PARTICIPANTS } from '../../src/core/site-protocol/forum';
import { discussions, posts } from '../content/activities/forum';
import { now } from '../kit/clock';
import { refusal } from '../kit/errors';
import { canStartDiscussion, getForumFor, readOptions, saveAttachments } from '../kit/forum';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        forumid: int(),
        subject: text(),
        message: text(),
        groupid: int().default(0),
        options: list({ name: text(), value: text() }).default([]),
    },
    answer: { discussionid: int(), warnings: warnings() },
    run({ forumid, subject, message, groupid, options }, call) {
        const { site, user } = call;
        const forum = getForumFor(call, forumid);
        // A group id of 0, which is also the default, becomes the value for all participants, so
        // the check and the stored row use the same group.
        const group = groupid || FORUM_ALL_PARTICIPANTS;
        const { discussionpinned, attachmentsid } = readOptions(options, [
            'discussionsubscribe',
            'discussionpinned',
            'inlineattachmentsid',
            'attachmentsid',
        ]);

        if (!canStartDiscussion(call, forum, group)) {
            throw refusal('cannotcreatediscussion', 'Could not create new discussion');
        }

        // The discussion has to be added first because the post needs its id. The parent of 0
        // marks the post as the one that opens the discussion; deleting a post relies on that
        // mark.
        const { id } = site.rows(discussions).add({ forum: forumid, group, pinned: discussionpinned === '1' });
        const post = site
            .rows(posts)
            .add({ discussion: id, parent: 0, user: user.id, subject, message, created: now() });
        saveAttachments(call, forum, post, attachmentsid);

        return { discussionid: id, warnings: [] };
    },
});
