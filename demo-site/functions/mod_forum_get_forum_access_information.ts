/*
 * Tells a client which actions the user has in a forum. Viewing and replying are reported as
 * allowed to everyone who gets this far, while the other rights follow from being a teacher of the
 * forum's course.
 */
import { isTeacher } from '../kit/access';
import { getForumFor } from '../kit/forum';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { forumid: int() },
    answer: {
        canviewdiscussion: bool(),
        canreplypost: bool(),
        canrate: bool(),
        canviewqandawithoutposting: bool(),
        cancanoverridecutoff: bool(),
        cancanoverridediscussionlock: bool(),
        canpindiscussions: bool(),
        warnings: warnings(),
    },
    run({ forumid }, call) {
        // One check answers five of the flags below, so they change together. The forum is looked
        // up for the caller first, as its course decides who is a teacher.
        const canTeach = isTeacher(call.site, call.user, getForumFor(call, forumid).course);

        return {
            canviewdiscussion: true,
            canreplypost: true,
            canrate: canTeach,
            canviewqandawithoutposting: canTeach,
            cancanoverridecutoff: canTeach,
            cancanoverridediscussionlock: canTeach,
            canpindiscussions: canTeach,
            warnings: [],
        };
    },
});
