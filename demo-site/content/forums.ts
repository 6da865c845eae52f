/*
 * Fills forums with discussions and adds the files, ratings and tags that go with their posts.
 * Threads are written as lists of posts without ids, in which an answer names the place of its
 * parent; files and ratings find their posts later, in the finished table. Some threads are
 * written out by hand, for groups, questions and pictures, while those of the cloud diary are
 * generated from short lists of people, clouds and remarks. The last two definitions tell the site
 * who may rate a post and which tagged posts a person may see.
 */
import { FORUM_ALL_PARTICIPANTS } from '../../src/core/site-protocol/forum';
import { RATING_AGGREGATES } from '../../src/core/site-protocol/rating';
import { getModuleId } from '../kit/activities';
import { daysAgo, hoursAgo, minutesAgo } from '../kit/clock';
import { canSeePost, getDiscussionFor, getForumContext, RATINGS } from '../kit/forum';
import { defineRatingArea } from '../kit/ratings';
import { defineTagArea } from '../kit/tags';
import { addDiscussions, discussions, forums, type Post, posts, type Thread } from './activities/forum';
import { COURSES, multilang } from './courses';
import { defineFiles } from './files';
import { fullName, STUDENT_ID, TEACHER_ID } from './people';

/**
 * The ids of these two groups in `groups.ts`. A thread with one of them belongs to that group
 * instead of to all participants.
 */
const HERONS = 1;
const OTTERS = 2;

// The forums 1 and 2 are in `courses/wetlands.ts`.
const [ANNOUNCEMENTS, SIGHTINGS, QUESTION, DIARY, PHOTOS] = [1, 2, 3, 12, 22];

// A negative number of days lies ahead: `daysAgo(-3)` makes the question due in three days.
forums.add(() => [
    {
        id: QUESTION,
        course: COURSES.wetlands,
        section: 2,
        position: 6,
        name: 'One question about mud',
        type: 'qanda',
        intro: '<p>Answer first, then read what the others think.</p>',
        duedate: daysAgo(-3),
    },
    {
        id: DIARY,
        course: COURSES.weather,
        section: 0,
        name: 'Cloud diary',
        type: 'general',
        intro: '<p>One cloud a day. Yes, every day.</p>',
    },
]);

type NewPost = Omit<Post, 'id' | 'discussion'>;

/** @param parent The place of the answered post in the discussion, counted from 1. */
const post = (user: number, created: number, parent: number, subject: string, message: string): NewPost => ({
    user,
    created,
    parent,
    subject,
    message,
});

// The first post of a thread has parent 0. In the one about the bittern, the student's post has
// parent 4 and so answers the teacher, who is fourth; the last has parent 3 and answers the third.
// A post put in between shifts the places, and the parents after it must follow.
addDiscussions(() => [
    {
        forum: ANNOUNCEMENTS,
        group: FORUM_ALL_PARTICIPANTS,
        pinned: true,
        posts: [
            {
                ...post(
                    TEACHER_ID,
                    daysAgo(2),
                    0,
                    'Field day: what to bring',
                    '<p>Boots, a hat, something to write with that works when wet.</p>' +
                        '<p><img src="@@PLUGINFILE@@/moorhen.jpg" alt="A moorhen among reeds" width="600"></p>' +
                        '<p>The bus leaves at <strong>8:15</strong>.</p>',
                ),
                tags: ['Field work'],
            },
        ],
    },
    {
        forum: ANNOUNCEMENTS,
        group: FORUM_ALL_PARTICIPANTS,
        posts: [post(TEACHER_ID, daysAgo(20), 0, 'Welcome', '<p>Nice to have you all here.</p>')],
    },
    {
        forum: SIGHTINGS,
        group: HERONS,
        posts: [
            {
                ...post(
                    4,
                    daysAgo(3),
                    0,
                    'Is this a <em>bittern</em>?',
                    '<p>It stood there for ten minutes and looked like a reed. Picture attached.</p>',
                ),
                tags: ['Birds'],
            },
            post(6, daysAgo(3) + 900, 1, 'Re: Is this a <em>bittern</em>?', '<p>That <b>is</b> a reed.</p>'),
            post(7, daysAgo(2), 2, 'Re: Is this a <em>bittern</em>?', '<p>Reeds don’t blink.</p>'),
            post(TEACHER_ID, hoursAgo(20), 1, 'Re: Is this a <em>bittern</em>?', '<p>It is one! Well seen.</p>'),
            post(STUDENT_ID, hoursAgo(9), 4, 'Re: Is this a <em>bittern</em>?', '<p>I walked right past it 🙈</p>'),
            post(4, minutesAgo(50), 3, 'Re: Is this a <em>bittern</em>?', '<p>Thank you, Liam.</p>'),
        ],
    },
    {
        forum: SIGHTINGS,
        group: OTTERS,
        posts: [
            post(9, daysAgo(5), 0, multilang('Footprints at the weir', 'Spuren am Wehr'), '<p>Five toes, webbed.</p>'),
            post(12, daysAgo(4), 1, 'Re: Footprints', '<p>Otter! Our very own mascot.</p>'),
        ],
    },
    {
        forum: SIGHTINGS,
        group: FORUM_ALL_PARTICIPANTS,
        locked: true,
        posts: [post(TEACHER_ID, daysAgo(12), 0, 'How to name a picture', '<p>Place, date, bird. In this order.</p>')],
    },
    {
        forum: QUESTION,
        group: FORUM_ALL_PARTICIPANTS,
        posts: [post(TEACHER_ID, daysAgo(6), 0, 'Why does it smell?', '<p>In two sentences, please.</p>')],
    },
    {
        forum: PHOTOS,
        group: FORUM_ALL_PARTICIPANTS,
        posts: [
            post(10, daysAgo(1), 0, 'Fog, again', '<p>f/8 and be late for breakfast.</p>'),
            post(5, hoursAgo(4), 1, 'Re: Fog, again', '<p>The second one. Keep the bird in it.</p>'),
        ],
    },
]);

/**
 * The generated days run backwards: index 0 is "Day 1998: Cirrus" of three days ago, and index
 * 1997 is "Day 1: Fog" of 2000 days ago, since 1997 % 8 is 5.
 */
const CLOUDS = [
    'Cirrus',
    'Cumulus',
    'Stratus',
    'Nimbostratus',
    'Altocumulus',
    'Fog',
    'None at all',
    'A <b>contrail</b>',
];
const REMARKS = [
    'Mine looked like a sheep.',
    'Same here, an hour later.',
    'Are you sure? The edge is too soft.',
    'It rained <i>five minutes</i> after that.',
    'Nice one.',
];
const PEOPLE = [4, 5, 6, 7, 8, 9, 10, 11, 12, 13];

/** Ten levels deep. */
const discuss = (subject: string, length: number, start: number): Thread => ({
    forum: DIARY,
    group: FORUM_ALL_PARTICIPANTS,
    posts: Array.from({ length }, (_, index) => {
        // Places count from 1, indexes from 0. Post 2 answers post 1, post 3 answers post 2, and
        // so on to post 11; post 12 goes back to post 1, as 12 % 10 is 2. So no chain has more
        // than ten answers.
        const place = index + 1;
        // Each tenth answers the first post, the others the one before.
        const parent = place === 1 ? 0 : place % 10 === 2 ? 1 : place - 1;

        // Steps of 7 through ten people reach each of them before one comes again: 0, 7, 4, 1, 8
        // and so on. Neighbouring posts therefore have different authors.
        return post(
            PEOPLE[(index * 7) % PEOPLE.length],
            start + index * 300,
            parent,
            index ? `Re: ${subject}` : subject,
            `<p>${index ? REMARKS[index % REMARKS.length] : 'It went from one end of the sky to the other.'}</p>`,
        );
    }),
});

/** Two thousand discussions, one of them with five hundred posts. */
addDiscussions(() => [
    discuss('The longest cloud', 500, daysAgo(3)),
    ...Array.from({ length: 1998 }, (_, day) => ({
        forum: DIARY,
        group: FORUM_ALL_PARTICIPANTS,
        posts: [
            post(
                PEOPLE[day % PEOPLE.length],
                daysAgo(day + 3),
                0,
                `Day ${1998 - day}: ${CLOUDS[day % CLOUDS.length]}`,
                '<p>Seen from the window.</p>',
            ),
        ],
    })),
    discuss('The second longest', 20, daysAgo(5)),
]);

// Posts have no ids where they are written, so they are looked up by their exact subject, and the
// first match counts. If a subject changes above but not here, `find` gives undefined and `area`
// throws when it reads the id. Replies don't match, because theirs begin with "Re:".
defineFiles(site => {
    const find = (subject: string): Post => site.rows(posts).all.find(post => post.subject === subject)!;
    const area = (forum: number, filearea: string, { id }: Post) => ({
        contextid: getForumContext({ id: forum }),
        component: 'mod_forum',
        filearea,
        itemid: id,
        filepath: '/',
        timemodified: daysAgo(3),
    });

    return [
        {
            ...area(ANNOUNCEMENTS, 'post', find('Field day: what to bring')),
            filename: 'moorhen.jpg',
            content: 'courses/moorhen.jpg',
        },
        {
            ...area(SIGHTINGS, 'attachment', find('Is this a <em>bittern</em>?')),
            filename: 'bittern or reed #1.jpg',
            content: 'courses/reedbed.jpg',
        },
    ];
});

// People rate what the others have seen this week.
defineRatingArea(RATINGS, {
    // Ratings are set up on the forum, so the way leads from the post over its discussion to
    // there. A forum without `scale` and `assessed` gets scale 0 and the method NONE.
    getThing(id, call) {
        const post = call.site.rows(posts).get(id);
        const { forum } = getDiscussionFor(call, post.discussion);

        return {
            author: post.user,
            module: getModuleId('forum', forum.id),
            scale: forum.scale ?? 0,
            method: forum.assessed ?? RATING_AGGREGATES.NONE,
        };
    },
    canRate: ({ author }, { user }) => author !== user.id,
    canSeeRaters: () => true,
    // The teacher rates the first two posts among the sightings, in the order of the table: 4 for
    // the first, 3 for the second. The teacher's own posts are left out, in line with `canRate`.
    ratings: site =>
        site
            .rows(posts)
            .all.filter(({ discussion }) => site.rows(discussions).find(discussion)?.forum === SIGHTINGS)
            .filter(({ user }) => user !== TEACHER_ID)
            .slice(0, 2)
            .map(({ id }, index) => ({ item: id, user: TEACHER_ID, value: 4 - index, timemodified: hoursAgo(20) })),
});

defineTagArea('mod_forum/forum_posts', call =>
    call.site
        .rows(posts)
        .all.filter(({ tags }) => tags?.length)
        .flatMap(post => {
            // An error from the lookup or the check counts as "not visible", so one post that
            // can't be reached doesn't break the whole list.
            try {
                const { forum } = getDiscussionFor(call, post.discussion);

                return canSeePost(call, post, forum)
                    ? [
                          {
                              tags: post.tags!,
                              name: post.subject,
                              url: `${call.site.url}/mod/forum/discuss.php?d=${post.discussion}#p${post.id}`,
                              details: fullName(call.site.users.get(post.user)),
                          },
                      ]
                    : [];
            } catch {
                return [];
            }
        }),
);
