/*
 * Changes the subject, message and attachments of an existing post. The forum, found through the
 * post's discussion, is needed to decide whether the user may change it, and that is settled
 * before anything is written.
 */
import { posts } from '../content/activities/forum';
import { noPermission } from '../kit/errors';
import { canChange, getDiscussionFor, readOptions, saveAttachments } from '../kit/forum';
import { defineFunction } from '../kit/function';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        postid: int(),
        subject: text().default(''),
        message: text().default(''),
        options: list({ name: text(), value: text() }).default([]),
    },
    answer: { status: bool(), warnings: warnings() },
    run({ postid, subject, message, options }, call) {
        const post = call.site.rows(posts).get(postid);
        const { forum } = getDiscussionFor(call, post.discussion);
        const { attachmentsid } = readOptions(options, [
            'pinned',
            'discussionsubscribe',
            'inlineattachmentsid',
            'attachmentsid',
        ]);

        if (!canChange(call, post, forum)) {
            throw noPermission('forum:editanypost');
        }
        // An empty text spreads nothing into the post, so a missing subject or message keeps the
        // old one. With an empty subject and the message "Hi", only the message changes. It also
        // means that a text cannot be cleared this way.
        Object.assign(post, subject && { subject }, message && { message });
        saveAttachments(call, forum, post, attachmentsid);

        return { status: true, warnings: [] };
    },
});
