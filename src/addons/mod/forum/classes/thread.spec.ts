/*
 * Checks in which order arrangePosts puts the answers of a discussion, and which of them name the
 * post they answer. Posts are built from pairs of id and parent, and the result is drawn as one
 * line of text that each case compares with the expected one.
 */
import type { ForumPostRecord } from '../services/types';
import { arrangePosts, type PostsOrder } from './thread';

const FIRST = 1;

/** Written one after the other, in the order of the list. */
const write = (...posts: [id: number, parent: number][]): ForumPostRecord[] =>
    posts.map(([id, parentid], time) => ({ id, parentid, timecreated: id > 0 && time + 10 }) as ForumPostRecord);
/**
 * Each dot is one level of depth. An arrow names the answered post where it isn't right above, as
 * in "..5 .6→2".
 */
const draw = (posts: ForumPostRecord[], order: PostsOrder): string =>
    arrangePosts(posts, FIRST, order)
        .map(({ post, depth, answered }) => `${'.'.repeat(depth)}${post.id}${answered ? `→${answered.id}` : ''}`)
        .join(' ');

describe('The answers of a discussion', () => {
    // Post 2 gets the time 10 and post 7 gets 15. In flat order 4 comes after 3, hence 4→2, while
    // 5 comes right after its parent 4 and has no arrow.
    const answers = write([2, FIRST], [3, FIRST], [4, 2], [5, 4], [6, 2], [7, 3]);

    test.each<{ order: PostsOrder; posts?: ForumPostRecord[]; expected: string; why: string }>([
        { why: 'under what they answer', order: 'nested', expected: '2 .4 ..5 .6→2 3 .7' },
        { why: 'the oldest first', order: 'flat-oldest', expected: '2 3 4→2 5 6→2 7→3' },
        { why: 'the newest first', order: 'flat-newest', expected: '7→3 6→2 5→4 4→2 3 2' },
        {
            why: 'under the first post when theirs is hidden',
            order: 'nested',
            posts: write([9, 8], [2, FIRST]),
            expected: '9 2',
        },
        {
            why: 'last while they wait to be sent',
            order: 'flat-newest',
            posts: write([-5, 2], [2, FIRST], [3, FIRST]),
            expected: '3 2 -5',
        },
    ])('come $why', ({ order, posts = answers, expected }) => {
        expect(draw(posts, order)).toBe(expected);
    });

    test('keep whom they answer, though they are shown elsewhere', () => {
        const hidden = write([9, 8]);
        // Post 8 isn't in the list, so 9 is placed under the first post; that must not be written
        // into the record.
        arrangePosts(hidden, FIRST, 'nested');
        expect(hidden[0].parentid).toBe(8);
    });
});
