/*
 * Adds three wikis to the wetlands course and then their pages: one written by all, one for groups
 * and one kept by each person. The pages name their wiki by the constants below, and each wiki's
 * first page is found by its title, so that title has to be the same in both lists.
 */
import { daysAgo } from '../../kit/clock';
import { addWikiPages, markIndividual, wikis } from '../activities/wiki';
import { COURSES, multilang } from '../courses';
import { STUDENT_ID, TEACHER_ID } from '../people';

const FIELD_BOOK = 1;
const TEAMS = 2;
const DIARY = 3;

// The diary is marked here and again by isIndividual in its row; keep the two in step.
markIndividual(DIARY);

wikis.add(() => [
    {
        id: FIELD_BOOK,
        course: COURSES.wetlands,
        section: 2,
        name: 'The field book',
        intro: '<p>All of us write it. Be bold.</p>',
        firstpagetitle: 'Start',
        files: [{ filearea: 'attachments', itemid: 1, filename: 'map of the marsh.svg', content: drawMap() }],
    },
    {
        id: TEAMS,
        course: COURSES.wetlands,
        section: 2,
        name: 'Notes of the teams',
        firstpagetitle: 'Our plan',
        groupmode: 1,
    },
    {
        id: DIARY,
        course: COURSES.wetlands,
        section: 2,
        name: 'My marsh diary',
        firstpagetitle: 'First day',
        isIndividual: true,
    },
]);

// Double brackets link to a page by title. "Night walks" has no entry here, so that link leads to
// a page still to be written. The lock on "Weather of the week" ends at the largest safe integer,
// so in practice it doesn't run out. The team page also names its group.
addWikiPages(() => [
    {
        wiki: FIELD_BOOK,
        title: 'Start',
        content: `<p>${multilang('What we have seen.', 'Was wir gesehen haben.')} See [[Birds]], [[C++]] and [[Night walks]].</p><p><img src="@@PLUGINFILE@@/map%20of%20the%20marsh.svg" alt="Where things are"></p><h3>Boots</h3><p>Bring two pairs.</p><h3>Tides</h3><p>Ask first.</p>`,
        modified: daysAgo(6),
        user: TEACHER_ID,
        tags: ['birds'],
    },
    {
        wiki: FIELD_BOOK,
        title: 'Birds',
        content: '<p>Herons at dawn, geese at noon. Back to the [[Start]].</p>',
        modified: daysAgo(3),
        user: 4,
    },
    {
        wiki: FIELD_BOOK,
        title: 'C++',
        content: '<p>How the counter of the geese is programmed.</p>',
        modified: daysAgo(2),
        user: STUDENT_ID,
    },
    {
        wiki: FIELD_BOOK,
        title: 'Weather of the week',
        content: '<p>Ben is writing here. Not one Heron.</p>',
        modified: daysAgo(1),
        user: 4,
        lock: { user: 4, until: Number.MAX_SAFE_INTEGER },
    },
    {
        wiki: TEAMS,
        group: 2,
        title: 'Our plan',
        content: '<p>Otters go first.</p>',
        modified: daysAgo(4),
        user: 9,
    },
    { wiki: DIARY, title: 'First day', content: '<p>Wet.</p>', modified: daysAgo(5), user: 5 },
]);

function drawMap(): Buffer {
    // A Buffer holds the bytes themselves, whereas a plain string as content is the path of a
    // source file.
    return Buffer.from(
        '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="160"><rect width="300" height="160" fill="#cde5d6"/><path d="M0 90q80-60 150 0t150 0" fill="none" stroke="#2d87b8" stroke-width="14"/></svg>',
    );
}
