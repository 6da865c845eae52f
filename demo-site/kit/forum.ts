/*
 * Decides what a caller may see, write and change in a forum, and turns posts into the records
 * that functions answer with. A discussion is reached through its forum's check and then the check
 * of its group, while private replies are tested post by post with canSeePost. describePost asks
 * canChange and canReply for the capabilities it reports, so a change to a rule shows in the
 * answers too. Rights are worked out on each call from the role, the groups, the forum's settings
 * and the clock.
 */
import { FORUM_ALL_PARTICIPANTS, FORUM_RATINGS } from '../../src/core/site-protocol/forum';
import { GROUP_MODES } from '../../src/core/site-protocol/groups';
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import {
    type Discussion,
    discussions,
    type Forum,
    forums,
    type Post,
    posts,
    readPosts,
    stars,
} from '../content/activities/forum';
import { getMimeType, getFileSize } from '../content/files';
import { groups } from '../content/groups';
import { fullName } from '../content/people';
import { getModuleFor, isTeacher } from './access';
import { getModuleId } from './activities';
import type { Call } from './call';
import { now } from './clock';
import { contextId } from './contexts';
import { saveDraftFiles } from './drafts';
import { refusal } from './errors';
import { getPictureUrl } from './people';
import { getTag } from './tags';
import { bool, file, int, list, record, text } from './types';

export const RATINGS = `${FORUM_RATINGS.COMPONENT}/${FORUM_RATINGS.AREA}`;

export const getForumContext = ({ id }: Pick<Forum, 'id'>): number => contextId('module', getModuleId('forum', id));

/** A forum that the user may open. */
export function getForumFor({ site, user }: Call, id: number): Forum {
    getModuleFor(site, user, getModuleId('forum', id));

    return site.rows(forums).get(id);
}

/** The groups whose discussions the user sees. */
export function getVisibleGroups({ site, user }: Call, forum: Forum): number[] | 'all' {
    // Only separate groups hide discussions. In other modes, and for teachers, the answer is "all"
    // rather than a list, so callers have to handle both.
    if (forum.groupmode !== GROUP_MODES.SEPARATE || isTeacher(site, user, forum.course)) {
        return 'all';
    }

    // Discussions meant for all participants stay visible to people in separate groups, even to
    // somebody in no group. The cast works because getOwnGroups reads nothing but the site and the
    // user.
    return [FORUM_ALL_PARTICIPANTS, ...getOwnGroups({ site, user } as Call, forum)];
}

/**
 * For a teacher, all groups of the course count as their own, whether or not they are a member.
 */
export function getOwnGroups({ site, user }: Call, { course }: Forum): number[] {
    const all = isTeacher(site, user, course);

    return site
        .rows(groups)
        .where({ course })
        .filter(({ members }) => all || members.includes(user.id))
        .map(({ id }) => id);
}

export function canSeeDiscussion(call: Call, { forum, group }: Discussion): boolean {
    const visible = getVisibleGroups(call, call.site.rows(forums).get(forum));

    return visible === 'all' || visible.includes(group);
}

/** A discussion that the user may open, with its forum. */
export function getDiscussionFor(call: Call, id: number): { discussion: Discussion; forum: Forum } {
    // The discussion has to be read first, because it alone tells which forum to check. The group
    // check comes last.
    const discussion = call.site.rows(discussions).get(id);
    const forum = getForumFor(call, discussion.forum);

    if (!canSeeDiscussion(call, discussion)) {
        throw refusal('noviewdiscussionspermission', 'You do not have the permission to view this discussion');
    }

    return { discussion, forum };
}

/**
 * A private reply is seen by its author, by teachers and by the author of the post it answers. A
 * post that isn't private passes at once.
 */
export function canSeePost({ site, user }: Call, post: Post, { course }: Forum): boolean {
    return (
        !post.isPrivate ||
        post.user === user.id ||
        isTeacher(site, user, course) ||
        site.rows(posts).find(post.parent)?.user === user.id
    );
}

export function canStartDiscussion(call: Call, forum: Forum, group: number): boolean {
    const { site, user } = call;

    // Has to come before the checks below: teachers may start discussions in news forums, after
    // the cut-off date and for any group.
    if (isTeacher(site, user, forum.course)) {
        return true;
    }
    if (forum.type === 'news' || forum.type === 'single' || isClosed(forum)) {
        return false;
    }
    if (!forum.groupmode) {
        return true;
    }

    // With groups in use, a student has to name one of their own. A discussion for all
    // participants is refused, although canReply lets the same student answer in one.
    return group !== FORUM_ALL_PARTICIPANTS && getOwnGroups(call, forum).includes(group);
}

export function canReply(call: Call, { locked, group }: Discussion, forum: Forum): boolean {
    const { site, user } = call;
    const isOwnGroup =
        !forum.groupmode || group === FORUM_ALL_PARTICIPANTS || getOwnGroups(call, forum).includes(group);

    // A lock, a news forum, the cut-off date and a foreign group each stop students, but none of
    // them stops a teacher.
    return isTeacher(site, user, forum.course) || (!locked && forum.type !== 'news' && !isClosed(forum) && isOwnGroup);
}

/**
 * A cut-off date of 0, or none, means that the forum doesn't close.
 */
export const isClosed = ({ cutoffdate }: Forum): boolean => !!cutoffdate && cutoffdate < now();

/** How long people may change what they have written, in seconds. */
const EDIT_TIME = 30 * 60;

/**
 * The time runs from the writing of the post. With one created at 1000, the author may change it
 * up to 2799; at 2800 the 1800 seconds are over. Teachers have no such limit, but a deleted post
 * stays closed to them as well.
 */
export function canChange({ site, user }: Call, post: Post, { course }: Forum): boolean {
    return (
        !post.isDeleted &&
        (isTeacher(site, user, course) || (post.user === user.id && now() - post.created < EDIT_TIME))
    );
}

/**
 * One's own posts never count as unread. Others do until a row for this post and user exists.
 */
export const isUnread = ({ site, user }: Call, { id, user: author }: Post): boolean =>
    author !== user.id && !site.rows(readPosts).first({ post: id, user: user.id });

/** For the answers of functions: `post: postRecord`. */
export const postFields = {
    id: int(),
    subject: text(),
    replysubject: text(),
    message: text(),
    messageformat: int(),
    author: record({
        id: int().optional(),
        fullname: text().optional(),
        isdeleted: bool().optional(),
        groups: list({ id: int(), name: text() }).optional(),
        urls: record({ profile: text().optional(), profileimage: text().optional() }),
    }),
    discussionid: int(),
    hasparent: bool(),
    parentid: int().nullable(),
    timecreated: int().nullable(),
    timemodified: int(),
    unread: bool().nullable(),
    isdeleted: bool(),
    isprivatereply: bool(),
    capabilities: record({ view: bool(), edit: bool(), delete: bool(), reply: bool(), canreplyprivately: bool() }),
    attachments: list(file),
    tags: list({
        id: int(),
        tagid: int(),
        isstandard: bool(),
        displayname: text(),
        flag: bool(),
        urls: record({ view: text() }),
    }).optional(),
};

/**
 * Doesn't ask canSeePost, and reports the capability to view as true in any case, so callers have
 * to leave out hidden posts beforehand.
 */
export function describePost(call: Call, post: Post, discussion: Discussion, forum: Forum) {
    const { site } = call;
    const author = site.users.get(post.user);
    const context = getForumContext(forum);
    const attachments = site.files.where({
        contextid: context,
        component: 'mod_forum',
        filearea: 'attachment',
        itemid: post.id,
    });

    // A deleted post keeps its place and its author, with fixed texts for subject and message.
    // "Re: " is put before a subject only once, however deep the replies go. A parent of 0 becomes
    // null.
    return {
        id: post.id,
        subject: post.isDeleted ? 'Forum post removed' : call.html(post.subject),
        replysubject: post.subject.startsWith('Re: ') ? post.subject : `Re: ${post.subject}`,
        message: post.isDeleted
            ? 'The content of this forum post has been removed.'
            : call.html(post.message, `${context}/mod_forum/post/${post.id}`),
        messageformat: CoreTextFormat.FORMAT_HTML,
        author: {
            id: author.id,
            fullname: fullName(author),
            isdeleted: false,
            groups: site
                .rows(groups)
                .where({ course: forum.course })
                .filter(({ members }) => members.includes(author.id))
                .map(({ id, name }) => ({ id, name: call.html(name) })),
            urls: { profileimage: getPictureUrl(site, author) },
        },
        discussionid: post.discussion,
        hasparent: !!post.parent,
        parentid: post.parent || null,
        timecreated: post.created,
        timemodified: post.created,
        unread: isUnread(call, post),
        isdeleted: !!post.isDeleted,
        isprivatereply: !!post.isPrivate,
        capabilities: {
            view: true,
            edit: canChange(call, post, forum),
            delete: canChange(call, post, forum),
            reply: !post.isDeleted && !post.isPrivate && canReply(call, discussion, forum),
            canreplyprivately: isTeacher(site, call.user, forum.course),
        },
        attachments: attachments.map(attachment => ({
            filename: attachment.filename,
            filepath: attachment.filepath,
            filesize: getFileSize(attachment),
            fileurl: call.fileUrl(attachment),
            timemodified: attachment.timemodified,
            mimetype: getMimeType(attachment.filename),
            isexternalfile: false,
        })),
        tags: (post.tags ?? []).map(name => {
            const tag = getTag(site, name);

            // The id stands for the pair of post and tag: post 12 with tag 3 gives 1203. Pairs
            // stay distinct while tag ids are below 100.
            return {
                id: post.id * 100 + tag.id,
                tagid: tag.id,
                isstandard: tag.isstandard,
                displayname: tag.rawname,
                flag: false,
                urls: { view: `${site.url}/tag/index.php?tc=${tag.collection}&tag=${tag.rawname}&from=${context}` },
            };
        }),
    };
}

export const isStarred = ({ site, user }: Call, discussion: number): boolean =>
    !!site.rows(stars).first({ discussion, user: user.id });

/** The choices that go with a post. Unknown ones are refused. */
export function readOptions(options: { name: string; value: string }[], known: string[]): Record<string, string> {
    // One unknown name refuses the whole request, and the message names the first that was found.
    const unknown = options.find(({ name }) => !known.includes(name));

    if (unknown) {
        throw refusal('errorinvalidparam', `The param "${unknown.name}" is invalid.`);
    }

    // If a name comes twice, its last value wins. Values stay strings, so callers convert them.
    return Object.fromEntries(options.map(({ name, value }) => [name, value]));
}

/** Takes the files of a draft area for those of a post. */
export function saveAttachments({ site, user }: Call, forum: Forum, { id }: Post, draftId?: string): void {
    // Without a draft id the post keeps the files it has. With one, the draft replaces them all,
    // so an empty draft removes the attachments.
    if (draftId) {
        saveDraftFiles(site, user, Number(draftId), {
            contextid: getForumContext(forum),
            component: 'mod_forum',
            filearea: 'attachment',
            itemid: id,
        });
    }
}
