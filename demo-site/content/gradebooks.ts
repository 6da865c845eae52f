/*
 * Describes the gradebooks of two courses as trees of categories and items. An item graded by hand
 * holds a function that works out the result of whoever is asked about, so its grades aren't
 * stored anywhere. Others take their description from an activity, such as a quiz. Feedback that
 * shows a picture relies on the file added here.
 */
import { getModuleId } from '../kit/activities';
import { daysAgo } from '../kit/clock';
import { contextId } from '../kit/contexts';
import { defineGradebook, describeActivity, type Item, type Result } from '../kit/gradebook';
import { COURSES, multilang } from './courses';
import { defineFiles } from './files';
import { STUDENT_ID, type User } from './people';

/** Files in what teachers write beside a grade. */
export const FEEDBACK_AREA = { component: 'grade', filearea: 'feedback' };

defineFiles(() => [
    {
        ...FEEDBACK_AREA,
        contextid: contextId('course', COURSES.wetlands),
        itemid: 1,
        filepath: '/',
        filename: 'moorhen.jpg',
        content: 'courses/moorhen.jpg',
        timemodified: daysAgo(5),
    },
]);

const PICTURE = '<img src="@@PLUGINFILE@@/moorhen.jpg" alt="A moorhen at the edge of the reeds">';

/** Different people, different grades, and always the same. */
function getUsualGrade({ id }: User, { name, max }: Pick<Item, 'name' | 'max'>): Result {
    // Between 0.55 and 0.98 of the maximum. For user 4 and "Recital" with 20 points, (28 + 35) %
    // 44 is 19, so 0.74 * 20 = 14.8 becomes 15. A new name for an item can change its grades.
    const part = 0.55 + ((id * 7 + name.length * 5) % 44) / 100;

    return { grade: Math.max(1, Math.round(part * max)), time: daysAgo(3 + ((id + name.length) % 20)) };
}

/** Graded by hand. `own` is what the student of the demo got. */
function manual(name: string, max: number, own: Partial<Result> = {}, settings: Partial<Item> = {}): Item {
    return {
        name,
        max,
        ...settings,
        // `own` comes last and wins field by field: with `grade: null` alone, the student has no
        // grade but keeps the usual time. For others the spread of `false` adds nothing.
        result: user => ({ ...getUsualGrade(user, { name, max }), ...(user.id === STUDENT_ID && own) }),
    };
}

/**
 * Items on this scale have its length as `max`, and a grade is the place from 1: 2 is "Good".
 */
const SCALE = ['Needs practice', 'Good', 'Excellent'];

// The weights at the top add up to 100: 50, 30 and 20. The draft of the final mark is hidden and
// has none.
defineGradebook(COURSES.wetlands, site => [
    {
        name: multilang('Field work', 'Feldarbeit'),
        weight: 50,
        items: [
            {
                name: 'Birds',
                weight: 2,
                items: [
                    manual('Bird list, first visit', 10, {
                        grade: 8,
                        time: daysAgo(5),
                        feedback: `<p>Well seen! One of your coots is a moorhen: look at the beak.</p><p>${PICTURE}</p>`,
                    }),
                    manual('Bird calls by ear', SCALE.length, { grade: 2, time: daysAgo(2) }, { scale: SCALE }),
                ],
            },
            manual('Soil samples & <em>their</em> stories', 20, {
                grade: 17,
                time: daysAgo(9),
                feedback: '<p>Neat labels. Next time, note the depth too.</p>',
            }),
            describeActivity(site, getModuleId('assign', 1)),
        ],
    },
    {
        name: 'Tests',
        weight: 30,
        items: [
            describeActivity(site, getModuleId('quiz', 1)),
            manual('Plant names, spoken', 5, { grade: 2, time: daysAgo(16) }, { excluded: true }),
        ],
    },
    manual(
        'Taking part',
        10,
        { grade: 9, time: daysAgo(1), feedback: '<p>Thank you for carrying the telescope.</p>' },
        {
            weight: 20,
        },
    ),
    manual('Draft of the final mark', 100, { grade: 74 }, { hidden: true }),
]);

defineGradebook(COURSES.piano, () => [
    {
        name: 'Pieces',
        items: [
            manual('Menuet, hands together', 10, {
                grade: 7,
                time: daysAgo(4),
                feedback: '<p>Slower, and it sings.</p>',
            }),
            manual('Scales', SCALE.length, { grade: 3, time: daysAgo(11) }, { scale: SCALE }),
        ],
    },
    manual('Recital', 20, { grade: null }),
]);
