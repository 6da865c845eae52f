/*
 * Lists the forums of the given courses, with discussion and unread counts for the calling user.
 * Courses lead to their modules, which are narrowed to the forums listed for this user. Each forum
 * then gets its visible discussions, and these feed both the number of discussions and the unread
 * count.
 */
import { FORUM_ALL_PARTICIPANTS } from '../../src/core/site-protocol/forum';
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import { discussions, type Forum, posts, readPosts } from '../content/activities/forum';
import { enrolments } from '../content/courses';
import { getCourseFor } from '../kit/access';
import { getModules } from '../kit/activities';
import type { Call } from '../kit/call';
import { canSeeDiscussion, canStartDiscussion, getForumContext, getOwnGroups } from '../kit/forum';
import { defineFunction } from '../kit/function';
import { isListed } from '../kit/modules';
import { bool, int, list, text } from '../kit/types';

export default defineFunction({
    parameters: { courseids: list(int()).default([]) },
    answer: list({
        id: int(),
        course: int(),
        type: text(),
        name: text(),
        intro: text(),
        introformat: int(),
        duedate: int().optional(),
        cutoffdate: int().optional(),
        maxbytes: int(),
        maxattachments: int(),
        assessed: int(),
        scale: int(),
        cmid: int(),
        numdiscussions: int(),
        cancreatediscussions: bool(),
        istracked: bool(),
        unreadpostscount: int(),
    }),
    run({ courseids }, call) {
        const { site, user } = call;
        // An empty list, which is also the default, stands for all courses in which the user is
        // enrolled.
        const ids = courseids.length
            ? courseids
            : site
                  .rows(enrolments)
                  .where({ user: user.id })
                  .map(({ course }) => course);

        // Each course is looked up for the user before its modules are read, including those from
        // the enrolments. An id given twice lists its forums twice.
        return ids
            .flatMap(id => getModules(site, getCourseFor(site, user, id).id))
            .filter(module => module.type.name === 'forum' && isListed(call, module))
            .map(({ id, activity }) => {
                // The cast holds because the filter above lets only forum modules through. The id
                // taken from the module becomes cmid and differs from the forum's own id.
                const forum = activity as Forum;
                const shown = site
                    .rows(discussions)
                    .where({ forum: forum.id })
                    .filter(discussion => canSeeDiscussion(call, discussion));

                // A user may start discussions if that is allowed for all participants or for at
                // least one of the user's own groups. A stored maxattachments of 0 stays 0; the 9
                // is used only when none is set.
                return {
                    id: forum.id,
                    course: forum.course,
                    type: forum.type,
                    name: call.html(forum.name),
                    intro: call.html(forum.intro ?? '', `${getForumContext(forum)}/mod_forum/intro`),
                    introformat: CoreTextFormat.FORMAT_HTML,
                    duedate: forum.duedate ?? 0,
                    cutoffdate: forum.cutoffdate ?? 0,
                    maxbytes: 0,
                    maxattachments: forum.maxattachments ?? 9,
                    assessed: forum.assessed ?? 0,
                    scale: forum.scale ?? 0,
                    cmid: id,
                    numdiscussions: shown.length,
                    cancreatediscussions: [FORUM_ALL_PARTICIPANTS, ...getOwnGroups(call, forum)].some(group =>
                        canStartDiscussion(call, forum, group),
                    ),
                    istracked: true,
                    unreadpostscount: countUnread(call, new Set(shown.map(({ id }) => id))),
                };
            });
    },
});

/**
 * Counts the posts in the given discussions that others wrote and the user has not read. With five
 * posts, two of them by the user and one other already read, the result is 2.
 */
function countUnread({ site, user }: Call, discussionIds: Set<number>): number {
    const read = new Set(
        site
            .rows(readPosts)
            .where({ user: user.id })
            .map(({ post }) => post),
    );

    // Goes through the posts of the whole site once per forum, so the set of discussion ids is
    // what limits the count to this forum.
    return site
        .rows(posts)
        .all.filter(
            ({ id, discussion, user: author }) => discussionIds.has(discussion) && author !== user.id && !read.has(id),
        ).length;
}
