/*
 * Registers the comments on a course and fills those of the wetlands course with a month of
 * sightings.
 */
import { getCourseFor } from '../kit/access';
import { defineCommentArea, type Comment } from '../kit/comments';
import { hoursAgo } from '../kit/clock';
import { COURSES } from './courses';

/** What people say about a course as a whole, in its block of comments. */
defineCommentArea('block_comments/page_comments', {
    getCourse: ({ instanceid }, site, user) => getCourseFor(site, user, instanceid).id,
    // Day 1 was written 34 days ago and day 32 three days ago, by users 4 to 12 in turn, so both
    // later remarks are newer.
    comments: () => [
        ...Array.from({ length: 32 }, (_, day) =>
            say(4 + (day % 9), 24 * (34 - day), `Day ${day + 1}: ${SIGHTINGS[day % SIGHTINGS.length]}`),
        ),
        say(4, 20, 'Does anybody have <em>spare boots</em>, size 39?<br>I bring cake in return.'),
        say(7, 3, 'I do 👢 &ndash; see you at the gate.'),
    ],
});

/**
 * Declared after its use above, which works because comments is a function that is called once
 * this module has loaded.
 */
const SIGHTINGS = [
    'two herons at the north pond.',
    'nothing but rain.',
    'a water vole, I think. Or a very wet mouse.',
    'the first frogs!',
    'somebody left the gate open again.',
];

function say(user: number, hours: number, content: string): Omit<Comment, 'id'> {
    return {
        contextlevel: 'course',
        instanceid: COURSES.wetlands,
        component: 'block_comments',
        itemid: 0,
        area: 'page_comments',
        user,
        content,
        timecreated: hoursAgo(hours),
    };
}
