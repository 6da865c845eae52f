/*
 * Adds a reply to a forum post and answers with the stored reply as the user sees it. The parent
 * post leads to the discussion and forum, which decide whether a reply is allowed.
 */
import { posts } from '../content/activities/forum';
import { isTeacher } from '../kit/access';
import { now } from '../kit/clock';
import { refusal } from '../kit/errors';
import { canReply, describePost, getDiscussionFor, postFields, readOptions, saveAttachments } from '../kit/forum';
import { defineFunction } from '../kit/function';
import { int, list, record, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        postid: int(),
        subject: text(),
        message: text(),
        options: list({ name: text(), value: text() }).default([]),
    },
    answer: { postid: int(), post: record(postFields), warnings: warnings() },
    run({ postid, subject, message, options }, call) {
        const { site, user } = call;
        const parent = site.rows(posts).get(postid);
        const { discussion, forum } = getDiscussionFor(call, parent.discussion);
        const chosen = readOptions(options, [
            'discussionsubscribe',
            'private',
            'inlineattachmentsid',
            'attachmentsid',
            'topreferredformat',
        ]);

        // The state of the parent counts as well as the rights in the discussion: deleted and
        // private posts take no replies, even from someone who could otherwise reply.
        if (parent.isDeleted || parent.isPrivate || !canReply(call, discussion, forum)) {
            throw refusal('nopostforum', 'Sorry, you are not allowed to post to this forum');
        }

        // The reply takes its discussion from the parent, so both stay in the same thread. A
        // request for a private reply counts only from a teacher; for others the option is ignored
        // and the reply is stored as an ordinary one.
        const post = site.rows(posts).add({
            discussion: discussion.id,
            parent: postid,
            user: user.id,
            subject,
            message,
            created: now(),
            isPrivate: chosen.private === '1' && isTeacher(site, user, forum.course),
        });
        // Attachments come before the description below, so that the post is described after its
        // files are saved.
        saveAttachments(call, forum, post, chosen.attachmentsid);

        return { postid: post.id, post: describePost(call, post, discussion, forum), warnings: [] };
    },
});
