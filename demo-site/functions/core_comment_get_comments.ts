/*
 * Returns one page of an area's comments, newest first, with the caller's rights to delete each
 * one and to post. The area's getCourse runs before the comments are read, so a throw there gives
 * nothing away.
 */
import { fullName } from '../content/people';
import { canDeleteComment, commentItem, comments, getCommentArea } from '../kit/comments';
import { defineFunction } from '../kit/function';
import { getPictureUrl } from '../kit/people';
import { bool, int, list, text, warnings } from '../kit/types';

const PAGE_SIZE = 15;

export default defineFunction({
    parameters: { ...commentItem, page: int().default(0) },
    answer: {
        comments: list({
            id: int(),
            content: text(),
            format: int(),
            timecreated: int(),
            userid: int(),
            fullname: text(),
            profileimageurl: text(),
            delete: bool(),
        }),
        count: int().optional(),
        perpage: int().optional(),
        canpost: bool(),
        warnings: warnings(),
    },
    // Page is split off because the rest serves as the row filter, which must hold only fields
    // that identify the comment area.
    run({ page, ...item }, call) {
        const { site, user } = call;
        const area = getCommentArea(item);
        area.getCourse(item, site, user);

        // The id settles ties, so comments from the same second keep a fixed order across pages.
        const all = site
            .rows(comments)
            .where(item)
            .sort((a, b) => b.timecreated - a.timecreated || b.id - a.id);

        // Pages count from 0: page 1 covers indexes 15 to 29, and one past the end is empty.
        // Spreading false adds no fields, which is how count and perpage drop out.
        return {
            comments: all.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE).map(comment => {
                const author = site.users.get(comment.user);

                return {
                    id: comment.id,
                    content: call.html(comment.content),
                    format: 1,
                    timecreated: comment.timecreated,
                    userid: author.id,
                    fullname: fullName(author),
                    profileimageurl: getPictureUrl(site, author),
                    delete: canDeleteComment(comment, site, user),
                };
            }),
            // Older sites don't tell.
            ...(Number(site.settings.version) >= 2022000000 && { count: all.length, perpage: PAGE_SIZE }),
            canpost: area.canPost?.(item, site, user) ?? true,
            warnings: [],
        };
    },
});
