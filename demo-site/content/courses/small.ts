/*
 * Fills the small courses: first their sections, then the forums, files and pages that go into
 * them. An activity finds its place by the course and the number of a section, which is the index
 * in the list given to defineSections, counted from 0. Putting a section in front of others
 * therefore moves what is in them. Pages are made by one helper, and the sheets by crossing two
 * courses with four file names.
 */
import { type Activity } from '../../kit/activities';
import { forums } from '../activities/forum';
import { pages } from '../activities/page';
import { resources } from '../activities/resource';
import { COURSES, defineSections, SITE_HOME_ID } from '../courses';

// Courses with little in them: one for each of the formats that hold a single thing, and the rest of the catalogue.

defineSections(SITE_HOME_ID, () => [
    { name: 'Front page' },
    { name: 'Site news', summary: '<p>New here? Start with any course. You can’t break anything.</p>' },
]);
defineSections(COURSES.photography, () => [{ name: 'General' }]);
defineSections(COURSES.bikes, () => [{ name: 'General' }]);
// Section 1 gets a page, and section 2 gets a page and the four sheets.
defineSections(COURSES.statistics, () => [
    { name: 'General' },
    { name: 'Means and medians' },
    { name: 'Honest charts' },
]);
defineSections(COURSES.chemistry, () => [{ name: 'General' }, { name: 'Why onions sting' }]);
defineSections(COURSES.lectures, () => [{ name: 'General' }, { name: 'This term' }]);
defineSections(COURSES.cooking, () => [{ name: 'General' }, { name: 'Soups that wait for you' }]);
defineSections(COURSES.sailing, () => [{ name: 'General' }, { name: 'Before you cast off' }]);
// The sheets go to section 2 here as well, so they appear under October.
defineSections(COURSES.piano, () => [{ name: 'General' }, { name: 'September' }, { name: 'October' }]);
defineSections(COURSES.choir, () => [{ name: 'General' }, { name: 'First week' }]);

// Forum 21 sits in section 1 of the site home, the one that is called Site news too. The other two
// sit in section 0 of their courses, and the social one is all that photography gets here.
forums.add(() => [
    { id: 21, course: SITE_HOME_ID, section: 1, name: 'Site news', type: 'news' },
    {
        id: 22,
        course: COURSES.photography,
        section: 0,
        name: 'Photography Circle',
        type: 'social',
        intro: '<p>Bring a picture, say something kind and something useful.</p>',
    },
    { id: 23, course: COURSES.piano, section: 0, name: 'Announcements', type: 'news' },
]);

/** Sheets with names that are easily taken for one another. */
const SHEETS = ['Exercise #1.svg', 'Exercise #2.svg', 'a%20b.svg', '100% yours.svg'];

// The ids run on from one course to the next: 51 to 54 for statistics, then 51 + 1 × 4 + 0 = 55 to
// 58 for piano. As the step is the length of SHEETS, a fifth sheet would cause no clash, but it
// would move the ids of piano. The name loses .svg and keeps its # and % as plain characters.
resources.add(() =>
    [COURSES.statistics, COURSES.piano].flatMap((course, index) =>
        SHEETS.map((filename, position) => ({
            id: 51 + index * SHEETS.length + position,
            course,
            section: 2,
            name: filename.replace('.svg', ''),
            files: [{ filename, content: drawSheet(filename) }],
        })),
    ),
);

/**
 * Writes the file name into the picture, so that an opened sheet tells which one it is. The title
 * goes into the markup as it stands and must hold no < or &; # and % mean nothing there.
 */
function drawSheet(title: string): Buffer {
    return Buffer.from(
        `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><text x="20" y="100">${title}</text></svg>`,
    );
}

/**
 * Wraps the content in one paragraph and lets the reader tick the page off by hand. Without the
 * cast, TypeScript would widen 'manual' to string, which is too wide for the type of completion.
 */
const page = (id: number, course: number, section: number, name: string, content: string) => ({
    id,
    course,
    section,
    name,
    content: `<p>${content}</p>`,
    completion: 'manual' as Activity['completion'],
});

// In page 55 the script and the onerror of the image both set the title to “Followed”, so the
// title shows whether one of them has run. The style and the fixed bar show in the same way
// whether they reach beyond the page's own text. A browser ends the helper's paragraph where the
// div begins, so the bar is not inside it.
pages.add(() => [
    page(
        51,
        COURSES.bikes,
        0,
        'Ten-Minute Bike Check',
        'Air, brakes, chain: in this order. If it squeaks, oil it; if it still squeaks, ask us.',
    ),
    page(52, COURSES.statistics, 1, 'The average visitor does not exist', 'Half a child, one and a half cars.'),
    page(53, COURSES.statistics, 2, 'Start the axis at zero', 'Or say why not.'),
    page(54, COURSES.chemistry, 1, 'Why onions sting', 'It is the sulphur, and it is nothing personal.'),
    // As somebody copied it from a page of the web, with all that was in it. The site lets everything through.
    page(
        55,
        COURSES.lectures,
        1,
        'How cities sleep',
        'Thursday at seven, room 4.<style>body, p { background: yellow !important }</style>' +
            '<script>document.title = "Followed"</script><img src="x" alt="" width="1" onerror="document.title = \'Followed\'">' +
            '<div style="position: fixed; inset: 0 0 auto; padding: 9px; background: gold">We value your privacy. ' +
            '<a href="javascript:alert(document.title)">Agree</a></div>',
    ),
    page(56, COURSES.cooking, 1, 'Ribollita', 'Better on the second day. Best on the third.'),
    page(57, COURSES.piano, 1, 'Hands on the lid', 'Before you play a note: shoulders down, breathe out.'),
    page(58, COURSES.piano, 2, 'One hand at a time', 'Slowly is fast enough.'),
    page(60, COURSES.sailing, 1, 'One hand for the boat', 'The other hand is for you.'),
    page(59, COURSES.choir, 1, 'Warm-up', 'Hum until the window hums back.'),
]);
