import { defineActivityType, type Activity } from '../../kit/activities';
import { defineTable } from '../../kit/table';
import type { Site } from '../../site';

export interface Forum extends Activity {
    /** "news" is the announcements of a course, "social" the whole of a social course. */
    type: 'news' | 'social' | 'general' | 'eachuser' | 'qanda' | 'blog' | 'single';
    duedate?: number;
    cutoffdate?: number;
    /** How many files a post may have. */
    maxattachments?: number;
    /** How posts are rated: see `kit/ratings.ts`. */
    scale?: number;
    /** One of `RATING_AGGREGATES`. */
    assessed?: number;
}

export interface Discussion {
    id: number;
    forum: number;
    /** `FORUM_ALL_PARTICIPANTS` for everybody. */
    group: number;
    pinned?: boolean;
    locked?: boolean;
}

export interface Post {
    id: number;
    discussion: number;
    /** 0 for the first one. */
    parent: number;
    user: number;
    subject: string;
    /** HTML, as its author's app has sent it. */
    message: string;
    created: number;
    tags?: string[];
    /** Only its author, teachers and the one whom it answers see it. */
    isPrivate?: boolean;
    isDeleted?: boolean;
}

export const forums = defineActivityType<Forum>('forum', {
    plural: 'Forums',
    updates: ({ id }, _user, since, site) => {
        const own = new Set(
            site
                .rows(discussions)
                .where({ forum: id })
                .map(discussion => discussion.id),
        );
        const newPosts = site.rows(posts).all.filter(post => post.created > since && own.has(post.discussion));

        return newPosts.length
            ? [{ name: 'discussions', itemids: [...new Set(newPosts.map(({ discussion }) => discussion))] }]
            : [];
    },
});

export type Thread = Omit<Discussion, 'id'> & { posts: Omit<Post, 'id' | 'discussion'>[] };

const sources: ((site: Site) => Thread[])[] = [];

/** Adds discussions with their posts. A post's `parent` is its place in the list, counted from 1. */
export const addDiscussions = (source: (site: Site) => Thread[]): void => void sources.push(source);

const threads = (site: Site): Thread[] => sources.flatMap(source => source(site));

export const discussions = defineTable<Discussion>('forum_discussions', site =>
    threads(site).map(({ posts: _, ...discussion }, index) => ({ ...discussion, id: index + 1 })),
);

export const posts = defineTable<Post>('forum_posts', site => {
    const all: Post[] = [];

    threads(site).forEach((thread, index) => {
        const offset = all.length;
        all.push(
            ...thread.posts.map((post, place) => ({
                ...post,
                id: offset + place + 1,
                discussion: index + 1,
                parent: post.parent && offset + post.parent,
            })),
        );
    });

    return all;
});

export const stars = defineTable<{ id: number; discussion: number; user: number }>('forum_favourites');

/** Posts that somebody has seen. */
export const readPosts = defineTable<{ id: number; post: number; user: number }>('forum_read');
