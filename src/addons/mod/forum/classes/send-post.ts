import { isSameContent } from '@core/classes/outbox/same-text';
import { SentChanges } from '@core/classes/outbox/sent-changes';
import { ReadingStrategy } from '@core/classes/site/types';
import { mergeWithSite } from '@core/components/newer-version/merge-with-site';
import { confirmDeletingText, describeFiles } from '@core/components/newer-version/newer-version';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { followFiles } from '@core/features/fileuploader/services/fileuploader/offline-files';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { FORUM_COMPONENT } from '../component';
import type { PostDraft } from '../components/post-form/post-form';
import { AddonModForum } from '../services/forum';
import { AddonModForumOffline, getFilesFolder, readOptions } from '../services/forum-offline';
import type { ForumPostRecord, ForumRecord } from '../services/types';
import { findSentReply, isOfflineReply, type OfflineReply } from './offline-replies';

/**
 * Answers a post, now or after the next connection.
 *
 * @param post The one that is answered, or an answer that waits and has been changed.
 * @returns Whether the site has it.
 */
export async function sendReply(post: ForumPostRecord, draft: PostDraft, forum: ForumRecord): Promise<boolean> {
    const isOffline = isOfflineReply(post);
    const sent = isOffline && AddonModForum.isUpdatePostAvailable() && (await readSentReply(post));
    if (sent) {
        // Storing the reply again would post it a second time.
        const files = followFiles(draft.files, getFilesFolder(post.row), sent.attachments ?? []);

        return sendChange(sent, { ...draft, files }, forum);
    }

    return AddonModForum.replyPost({
        postid: isOffline ? post.row.postid : post.id,
        discussionid: post.discussionid,
        forumid: forum.id,
        name: forum.name,
        courseid: forum.course,
        subject: draft.subject,
        message: draft.message ?? '',
        files: draft.files,
        options: {
            ...(isOffline ? { ...readOptions(post.row), attachmentsid: undefined } : undefined),
            private: draft.isPrivate || undefined,
        },
    });
}

/** The site's post of a reply that was sent after its form was opened. Nothing while the reply is still stored. */
async function readSentReply(reply: OfflineReply): Promise<ForumPostRecord | undefined> {
    const { discussionid, postid } = reply.row;
    const stored = await AddonModForumOffline.getDiscussionReplies(discussionid);
    if (stored.some(row => row.postid === postid)) {
        return undefined;
    }

    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK };

    return findSentReply(reply, (await AddonModForum.getDiscussionPosts(discussionid, options, true)).posts);
}

/** Asks the site for a post in all its languages. Resolves with nothing when it is gone. */
export async function readAsWritten({ discussionid, id }: ForumPostRecord): Promise<ForumPostRecord | undefined> {
    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK };
    const { posts } = await AddonModForum.getDiscussionPosts(discussionid, options, true);

    return posts.find(post => post.id === id);
}

/** What a form for changing a post begins with. The site sends subjects as HTML, which a plain field would show as it stands. */
export const getPostDraft = ({ attachments, isprivatereply, message, subject }: ForumPostRecord): PostDraft => ({
    subject: CoreTextUtils.decodeHTMLEntities(subject),
    message,
    files: attachments ?? [],
    isPrivate: isprivatereply,
});

/**
 * Changes a post that the site has. What others have changed meanwhile stays; the user is asked if that is the same field.
 *
 * @param post As the form began with it.
 */
export async function sendChange(post: ForumPostRecord, draft: PostDraft, forum: ForumRecord): Promise<boolean> {
    const siteId = CoreSites.getCurrentSiteId();
    let newest = post;
    const readOnSite = async (): Promise<PostDraft> => {
        newest = (await readAsWritten(post)) ?? post;

        return getPostDraft(newest);
    };
    const shown = getPostDraft(post);
    const changes = new SentChanges<PostDraft>(`forum post ${post.id}`, siteId);
    const began = await changes.updateBeginning({ ...shown, subject: draft.knownSubject ?? shown.subject }, readOnSite);
    const changesFiles = CoreFileUploader.areFileListDifferent(draft.files, began.files);
    // Otherwise the site keeps its own.
    const attachmentsid = changesFiles
        ? await CoreFileUploader.uploadOrReuploadFiles(draft.files, FORUM_COMPONENT, forum.id)
        : undefined;

    const merged = await mergeWithSite(
        {
            began,
            own: draft,
            readOnSite,
            describe: fields => ({
                subject: `<p>${CoreTextUtils.escapeHTML(fields.subject)}</p>`,
                message: fields.message ?? '',
                files: changesFiles ? describeFiles(fields.files) : '',
            }),
        },
        siteId,
    );
    // Its pictures are found in the text, which can be the user's or the site's.
    const known = { ...post, message: post.message + newest.message };
    await changes.send(merged, () =>
        AddonModForum.updatePost(known, merged.subject, merged.message ?? '', { attachmentsid }, siteId),
    );

    return true;
}

/**
 * Deletes a post that the site has, with all answers to it. Asks before that deletes a text that the user hasn't seen.
 *
 * @param shown The posts of the discussion as the user has seen them.
 */
export async function sendDeletion(post: ForumPostRecord, shown: readonly ForumPostRecord[]): Promise<void> {
    const siteId = CoreSites.getCurrentSiteId();
    const describe = ({ attachments, message, subject }: ForumPostRecord): string =>
        `<p>${subject}</p>${message}${describeFiles(attachments)}`;
    const isSeen = (onSite: ForumPostRecord): boolean =>
        shown.some(known => known.id === onSite.id && isSameContent(describe(known), describe(onSite)));

    await confirmDeletingText(
        {
            // Only what the user hasn't seen is read.
            known: '',
            readOnSite: async () => {
                const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
                const { posts } = await AddonModForum.getDiscussionPosts(post.discussionid, options);
                const unseen = getThread(posts, post.id).filter(other => !other.isdeleted && !isSeen(other));

                return unseen.length ? unseen.map(describe).join('') : undefined;
            },
        },
        siteId,
    );
    await AddonModForum.deletePost(post, siteId);
}

/** Returns a post with all answers to it, and all answers to those. */
function getThread(posts: ForumPostRecord[], id: number): ForumPostRecord[] {
    return [
        ...posts.filter(post => post.id === id),
        ...posts.filter(({ parentid }) => parentid === id).flatMap(answer => getThread(posts, answer.id)),
    ];
}
