import { ReadingStrategy } from '@core/classes/site/types';
import { confirmReplacing, describeFiles } from '@core/components/newer-version/newer-version';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import type { FileItem } from '@core/services/file-helper';
import { CoreTextUtils } from '@core/services/utils/text';
import { FORUM_COMPONENT } from '../component';
import type { PostDraft } from '../components/post-form/post-form';
import { AddonModForum } from '../services/forum';
import { readOptions } from '../services/forum-offline';
import type { ForumPostRecord, ForumRecord } from '../services/types';
import { isOfflineReply } from './offline-replies';

/**
 * Answers a post, now or after the next connection.
 *
 * @param post The one that is answered, or an answer that waits and has been changed.
 * @returns Whether the site has it.
 */
export function sendReply(post: ForumPostRecord, draft: PostDraft, forum: ForumRecord): Promise<boolean> {
    const isOffline = isOfflineReply(post);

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

/** Asks the site for a post in all its languages. Resolves with nothing when it is gone. */
export async function readAsWritten({ discussionid, id }: ForumPostRecord): Promise<ForumPostRecord | undefined> {
    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK };
    const { posts } = await AddonModForum.getDiscussionPosts(discussionid, options, true);

    return posts.find(post => post.id === id);
}

/** Asks before a change replaces one that was made since the form was opened. */
export async function confirmChange(post: ForumPostRecord, { files, subject, message }: PostDraft): Promise<void> {
    // Otherwise the site keeps its own.
    const changesFiles = CoreFileUploader.areFileListDifferent(files, post.attachments);
    const describe = (list?: readonly FileItem[]): string => (changesFiles ? describeFiles(list) : '');

    await confirmReplacing({
        known: post.subject + post.message + describe(post.attachments),
        own: CoreTextUtils.escapeHTML(subject) + (message ?? '') + describe(files),
        readOnSite: async () => {
            const onSite = await readAsWritten(post);

            return onSite && onSite.subject + onSite.message + describe(onSite.attachments);
        },
    });
}

/** Changes a post that the site has. */
export async function sendChange(
    post: ForumPostRecord,
    { subject, message, files }: PostDraft,
    forum: ForumRecord,
): Promise<boolean> {
    const attachmentsid = CoreFileUploader.areFileListDifferent(files, post.attachments)
        ? await CoreFileUploader.uploadOrReuploadFiles(files, FORUM_COMPONENT, forum.id)
        : undefined;
    await AddonModForum.updatePost(post, subject, message ?? '', { attachmentsid });

    return true;
}
