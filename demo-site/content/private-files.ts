/*
 * Registers two groups of small text files as one flat list. The first group lies in the private
 * area of the student's user context, the second in the legacy area of two course contexts.
 * Folders have no entries of their own: they follow from each filepath, which starts and ends with
 * a slash. The texts are turned into bytes with Buffer.from.
 */
import { COURSES } from './courses';
import { defineFiles } from './files';
import { contextId } from '../kit/contexts';
import { STUDENT_ID } from './people';

/**
 * One fixed time for all these files, so their modification date stays the same however often the
 * site is started.
 */
const TIME = 1_760_000_000;

/** What the student has on the site, and what a course shows to its people beside its activities. */
defineFiles(() => [
    ...[
        ['/', 'Reading plan.txt', 'Monday: reeds and rushes. Tuesday: the water cycle.'],
        ['/Field trip/', 'Packing list.txt', 'Boots, notebook, magnifying glass, sandwiches'],
        ['/Field trip/Photos & maps/', 'Meeting point.txt', 'The old mill, 8 o’clock'],
    ].map(([filepath, filename, content]) => ({
        contextid: contextId('user', STUDENT_ID),
        component: 'user',
        filearea: 'private',
        itemid: 0,
        ...{ filepath, filename, userid: STUDENT_ID, timemodified: TIME, content: Buffer.from(content) },
    })),
    ...[
        { course: COURSES.wetlands, filename: 'House rules.txt', text: 'Please leave the reeds where they are.' },
        { course: COURSES.weather, filename: 'Clouds.txt', text: 'Cirrus, cumulus, stratus' },
    ].map(({ course, filename, text }) => ({
        contextid: contextId('course', course),
        component: 'course',
        filearea: 'legacy',
        itemid: 0,
        filepath: '/',
        filename,
        timemodified: TIME,
        content: Buffer.from(text),
    })),
]);
