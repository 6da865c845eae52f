/*
 * Fills one table with badges and one with the awards made to people, and draws a picture for each
 * badge. The tables build on each other: courses decide which badges exist, and badges decide
 * which awards and pictures exist. A site with fewer courses thus gets a shorter list without
 * awards that point to nothing.
 */
import { daysAgo, daysAhead } from '../kit/clock';
import { contextId } from '../kit/contexts';
import { defineTable } from '../kit/table';
import { COURSES, courses, multilang } from './courses';
import { defineFiles } from './files';
import { STUDENT_ID } from './people';

export interface Badge {
    id: number;
    /** Missing for badges of the site itself. */
    course?: number;
    name: string;
    /** HTML */
    description: string;
    imagecaption: string;
    endorsement?: { issuername: string; issuerurl: string; issueremail: string; claimcomment: string };
    alignment: { targetname: string; targeturl: string }[];
    /** Ids of other badges. */
    related: number[];
}

export interface IssuedBadge {
    id: number;
    /**
     * Id of a row in badges; an award whose badge is not there is left out.
     */
    badge: number;
    user: number;
    uniquehash: string;
    dateissued: number;
    /**
     * Null for an award without an end. The date may already have passed: award 2 ran out two days
     * ago, while award 1 still has 360 days.
     */
    dateexpire: number | null;
}

/**
 * A badge of a course stays only if the site has that course. Without the piano course, badge 3 is
 * dropped and the others keep their ids. Badge 2 has no course and stays on every site, so the
 * reference from badge 1 to it holds.
 */
export const badges = defineTable<Badge>('badge', site =>
    [
        {
            id: 1,
            course: COURSES.wetlands,
            name: multilang('Friend of the moorhen', 'Freund des Teichhuhns'),
            description: '<p>For telling a moorhen from a coot, in the rain, <em>twice</em>.</p>',
            imagecaption: 'A red beak on green',
            endorsement: {
                issuername: 'The River Trust',
                issuerurl: 'https://river-trust.example',
                issueremail: 'hello@river-trust.example',
                claimcomment: 'We would let them guard our nests.',
            },
            alignment: [{ targetname: 'Field methods, level 2', targeturl: 'https://skills.example/field-methods' }],
            related: [2],
        },
        {
            id: 2,
            name: 'First steps',
            description: '<p>You have found the library, the kitchen and the kettle.</p>',
            imagecaption: 'Two boots',
            alignment: [],
            related: [],
        },
        {
            id: 3,
            course: COURSES.piano,
            name: 'Thirty days in a row',
            description: '<p>Ten minutes a day. The neighbours know.</p>',
            imagecaption: 'Three keys',
            alignment: [],
            related: [],
        },
    ].filter(({ course }) => !course || site.rows(courses).find(course)),
);

/**
 * Filters by the badges that are left, not by courses: where badge 3 is missing, award 4 goes too.
 * A new award needs no check of its own, but its badge id must exist above.
 */
export const issuedBadges = defineTable<IssuedBadge>('badge_issued', site =>
    [
        {
            id: 1,
            badge: 1,
            user: STUDENT_ID,
            uniquehash: '5a1f0c3be8d94772',
            dateissued: daysAgo(5),
            dateexpire: daysAhead(360),
        },
        {
            id: 2,
            badge: 2,
            user: STUDENT_ID,
            uniquehash: 'c06d2e9941b7ff30',
            dateissued: daysAgo(150),
            dateexpire: daysAgo(2),
        },
        { id: 3, badge: 1, user: 4, uniquehash: '77aa09d1f25c4e83', dateissued: daysAgo(4), dateexpire: null },
        {
            id: 4,
            badge: 3,
            user: STUDENT_ID,
            uniquehash: '19be4470a3cc5d26',
            dateissued: daysAgo(9),
            dateexpire: null,
        },
    ].filter(({ badge }) => site.rows(badges).find(badge)),
);

/**
 * Picked by id modulo 3, so badge 3 gets the first colour, badge 1 the second and badge 2 the
 * third. A fourth badge would share the colour of badge 1.
 */
const COLOURS = ['#2f7d6d', '#a8574a', '#4668a8'];

// Stores one picture per badge, found by the badge id as its itemid. It lies in the context of the
// course, or in that of the system for a badge without one, so giving a badge a course also moves
// its picture.
defineFiles(site =>
    site.rows(badges).all.map(({ id, course }) => ({
        contextid: contextId(course ? 'course' : 'system', course),
        component: 'badges',
        filearea: 'badgeimage',
        itemid: id,
        filepath: '/',
        filename: 'f3.svg',
        timemodified: daysAgo(200),
        content: Buffer.from(
            '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100" width="300" height="300">' +
                `<path d="M30 50h40l8 46-28-14-28 14z" fill="${COLOURS[id % 3]}"/>` +
                `<circle cx="50" cy="40" r="36" fill="${COLOURS[id % 3]}"/>` +
                '<circle cx="50" cy="40" r="28" fill="none" stroke="#fff" stroke-width="3"/>' +
                '<path d="m50 22 6 12 13 2-9 9 2 13-12-6-12 6 2-13-9-9 13-2z" fill="#fff"/></svg>',
        ),
    })),
);
