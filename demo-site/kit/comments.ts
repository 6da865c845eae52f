import type { User } from '../content/people';
import type { Site } from '../site';
import { isTeacher } from './access';
import { invalidParameter } from './errors';
import { defineTable } from './table';
import { int, text } from './types';

/** What is commented on. */
export interface CommentItem {
    contextlevel: string;
    instanceid: number;
    component: string;
    itemid: number;
    area: string;
}

export interface Comment extends CommentItem {
    id: number;
    user: number;
    /** HTML, as the author's app has sent it. */
    content: string;
    timecreated: number;
}

/** Things that can be commented, such as the entries of a blog. */
export interface CommentArea {
    /** The course of such a thing. Refuses users who may not see it. */
    getCourse(item: CommentItem, site: Site, user: User): number;
    canPost?(item: CommentItem, site: Site, user: User): boolean;
    /** What is there from the start. */
    comments?(site: Site): Omit<Comment, 'id'>[];
}

const areas = new Map<string, CommentArea>();

export const comments = defineTable<Comment>('comments', site =>
    [...areas.values()]
        .flatMap(area => area.comments?.(site) ?? [])
        .map((comment, index) => ({ ...comment, id: index + 1 })),
);

/** @param name Component and area, such as "blog/format_blog". */
export function defineCommentArea(name: string, area: CommentArea): void {
    areas.set(name, area);
}

/** Fails the way the site refuses comments on what has none. */
export function getCommentArea({ component, area }: CommentItem): CommentArea {
    const found = areas.get(`${component}/${area}`);

    if (!found) {
        throw invalidParameter(`There are no comments on ${component}/${area}`);
    }

    return found;
}

export function canDeleteComment(comment: Comment, site: Site, user: User): boolean {
    return comment.user === user.id || isTeacher(site, user, getCommentArea(comment).getCourse(comment, site, user));
}

/** The parameters that name what is commented on. */
export const commentItem = {
    contextlevel: text(),
    instanceid: int(),
    component: text(),
    itemid: int(),
    area: text().default(''),
};
