import type { ForumPostRecord } from '../services/types';

/** In which order the posts of a discussion are shown. */
export type PostsOrder = 'flat-oldest' | 'flat-newest' | 'nested';

/** A post at its place in the discussion. */
export interface ShownPost {
    post: ForumPostRecord;

    /** How far it is from the first post. 0 for the answers to it, and in flat order. */
    depth: number;

    /** The post that it answers, where that isn't right above it. */
    answered?: ForumPostRecord;

    /** Of the post that it answers, unless that is the first one. */
    parentSubject?: string;
}

/** Posts without a time, such as those that wait to be sent, come last in any order. */
export function sortPosts(posts: ForumPostRecord[], isNewestFirst = false): ForumPostRecord[] {
    const getTime = (post: ForumPostRecord): number => Number(post.timecreated) || Infinity;

    return [...posts].sort((a, b) => {
        const [first, second] = [getTime(a), getTime(b)];

        if (first === second) {
            return a.id - b.id;
        }

        return isNewestFirst && isFinite(first) && isFinite(second) ? second - first : first - second;
    });
}

/** Puts the answers of a discussion into the order in which they are shown. */
export function arrangePosts(answers: ForumPostRecord[], firstPostId: number, order: PostsOrder): ShownPost[] {
    const byId = new Map(answers.map(post => [post.id, post]));

    if (order !== 'nested') {
        return sortPosts(answers, order === 'flat-newest').map((post, index, sorted) => {
            const answered = byId.get(post.parentid ?? 0);

            return {
                post,
                depth: 0,
                answered: answered === sorted[index - 1] ? undefined : answered,
                parentSubject: answered?.subject,
            };
        });
    }

    const answersTo = new Map<number, ForumPostRecord[]>();
    for (const post of sortPosts(answers)) {
        // What it answered may be gone, or hidden from the user.
        const parentId = byId.has(post.parentid ?? 0) ? post.parentid! : firstPostId;
        answersTo.set(parentId, [...(answersTo.get(parentId) ?? []), post]);
    }

    const shown: ShownPost[] = [];
    const add = (parentId: number, depth: number): void => {
        for (const post of answersTo.get(parentId) ?? []) {
            const answered = byId.get(parentId);
            shown.push({
                post,
                depth,
                answered: answered === shown.at(-1)?.post ? undefined : answered,
                parentSubject: answered?.subject,
            });
            add(post.id, depth + 1);
        }
    };
    add(firstPostId, 0);

    return shown;
}
