/*
 * Builds the wetlands course out of sections and activities of many types, then defines a change
 * that alters some of them afterwards. Each block hands its rows to the table of its type, and a
 * row finds its place by section and position. Rows refer to one another by plain ids:
 * restrictions wait for pages, and the change looks up a page, a resource and a section that were
 * set up earlier. Other files add to the same course, so the section numbers and ids matter beyond
 * this one.
 */
import { GROUP_MODES } from '../../../src/core/site-protocol/groups';
import { RATING_AGGREGATES } from '../../../src/core/site-protocol/rating';
import { getModuleId } from '../../kit/activities';
import { daysAgo, daysAhead, now } from '../../kit/clock';
import { contextId } from '../../kit/contexts';
import { assignments } from '../activities/assign';
import { choices } from '../activities/choice';
import { folders } from '../activities/folder';
import { forums } from '../activities/forum';
import { labels } from '../activities/label';
import { pages, updatePage } from '../activities/page';
import { quizzes } from '../activities/quiz';
import { resources } from '../activities/resource';
import { urls } from '../activities/url';
import { defineChange } from '../changes';
import { COURSES, defineSections, multilang, sections } from '../courses';

/** The course to show: every kind of completion, restrictions, hidden parts, and things that change between two visits. */
const course = COURSES.wetlands;

// The place in this list is the section's number, counted from 0: Field day is 4, and both the
// activities and the change below rely on that. A section put in the middle would shift all that
// follow, so add new ones at the end or renumber the activities too. One section has a start date
// two weeks ahead, and the last one is hidden.
defineSections(course, () => [
    { name: 'General' },
    { name: 'What makes a wetland', summary: '<p>Water, most of the time. The rest follows from it.</p>' },
    { name: 'Water and soil', summary: '<p>This week: why mud remembers.</p>' },
    { name: 'Plants <em>and</em> birds' },
    { name: 'Field day', summary: '<p>Bring boots.</p>' },
    { name: 'After the field day', from: daysAhead(14) },
    { name: 'Ideas for next year', visible: false },
]);

/**
 * Page 1, "How this course works", which the field notes wait for. The module id is asked for
 * before the pages are added below, so nothing here checks that the page exists: the number has to
 * match by hand.
 */
const TIMETABLE = getModuleId('page', 1);
/**
 * Page 3, "Why mud remembers". Viewing it completes it, and that opens the answer to the riddle.
 */
const SOIL = getModuleId('page', 3);
/**
 * Page 5, the water level log, which is ticked off by hand. The page about last year's flood waits
 * for it, and the change below rewrites its text.
 */
const LEVELS = getModuleId('page', 5);

// Positions are shared by all types within a section: in section 0 the forum has 1, the label 2
// and the page 3. The second forum shows two features at once, visible groups and posts with
// ratings, which are summed up as an average.
forums.add(() => [
    {
        id: 1,
        course,
        section: 0,
        position: 1,
        name: 'Announcements',
        type: 'news',
        intro: '<p>General news and announcements</p>',
    },
    {
        id: 2,
        course,
        section: 3,
        position: 4,
        name: 'What did you see this week?',
        type: 'general',
        groupmode: GROUP_MODES.VISIBLE,
        scale: 5,
        assessed: RATING_AGGREGATES.AVERAGE,
        intro: '<p>Post one bird, plant or puddle. Reply to at least one other.</p>',
    },
]);

// A label's text is its intro, so the picture is filed under "intro"; the files of the pages below
// name no area. The filename must equal what follows the placeholder in the text.
labels.add(() => [
    {
        id: 1,
        course,
        section: 0,
        position: 2,
        name: 'Welcome',
        intro:
            '<p><img src="@@PLUGINFILE@@/reedbed.jpg" alt="A reedbed in the morning" width="1200" height="600"></p>' +
            '<p>Welcome! Start with <strong>How this course works</strong>, then take one section a week.</p>',
        files: [{ filearea: 'intro', filename: 'reedbed.jpg', content: 'courses/reedbed.jpg' }],
    },
]);

// Each page shows a state of its own. Page 4 waits for page 3, and page 8 for page 5, this time
// with the hidden flag set. Page 6 is not visible, and page 7 is marked as stealth instead. Keep
// the completion on pages 1, 3 and 5, because other activities wait for them. The date of page 5
// is set to six days ago to agree with its text. Page 2 names two files in its text, and both have
// to be in its list.
pages.add(() => [
    {
        id: 1,
        course,
        section: 0,
        position: 3,
        name: 'How this course works',
        completion: { view: true },
        content:
            '<p>Each week has something to read, something to try and a few questions.</p>' +
            '<ul><li>Read first, in any order.</li><li>Tick off what you have done: some things tick themselves.</li>' +
            '<li>Stuck? Ask in the forum. Somebody else is stuck at the same place.</li></ul>',
    },
    {
        id: 2,
        course,
        section: 1,
        position: 1,
        name: 'Three tests for a <strong>wetland</strong>',
        completion: 'manual',
        intro: '<p>A five-minute read.</p>',
        showdescription: true,
        content:
            '<p>Is it a wetland? Ask three things.</p><ol><li>Is there water at the surface for part of the year?</li>' +
            '<li>Does the soil smell of eggs when you dig?</li><li>Do the plants have wet feet?</li></ol>' +
            '<p><img src="@@PLUGINFILE@@/moorhen.jpg" alt="A moorhen among reeds"></p>' +
            '<p>Two of three are enough. A moorhen is not proof, but she is a good sign.</p>' +
            '<p>For the first test, come back after the rain:</p>' +
            '<p><video controls title="Water rising at the north gate">' +
            '<source src="@@PLUGINFILE@@/water-rising.webm" type="video/webm"></video></p>',
        files: [
            { filename: 'moorhen.jpg', content: 'courses/moorhen.jpg' },
            { filename: 'water-rising.webm', content: 'courses/water-rising.webm' },
        ],
    },
    {
        id: 3,
        course,
        section: 2,
        position: 1,
        name: 'Why mud remembers',
        completion: { view: true },
        content:
            '<p>Under water there is little oxygen, so leaves hardly rot. They pile up, year on year. ' +
            'A metre of peat is about a thousand years of leaves.</p>',
    },
    {
        id: 4,
        course,
        section: 2,
        position: 4,
        name: 'The answer to the riddle',
        restriction: { after: SOIL },
        content: '<p>It was the beaver. It is always the beaver.</p>',
    },
    {
        id: 5,
        course,
        section: 3,
        position: 1,
        name: 'Water level log',
        intro: '<p>Daniel writes down the level at the north gate.</p>',
        completion: 'manual',
        timemodified: daysAgo(6),
        content: '<p>Six days ago: <strong>42 cm</strong>, rising.</p>',
    },
    {
        id: 6,
        course,
        section: 3,
        position: 5,
        name: 'Draft: mosses',
        visible: false,
        content: '<p>Needs pictures.</p>',
    },
    {
        id: 7,
        course,
        section: 4,
        position: 4,
        name: 'Map of the hides',
        stealth: true,
        content: '<p>North gate, boardwalk, first hide, second hide. Turn back there.</p>',
    },
    {
        id: 8,
        course,
        section: 3,
        position: 1,
        name: 'The flood of last year',
        restriction: { after: LEVELS, hidden: true },
        content: '<p>In March the log itself was under water: 187 cm.</p>',
    },
]);

// One link leads to a web page and counts as done when viewed; the other has an address that ends
// in a zip file and has no completion.
urls.add(() => [
    {
        id: 1,
        course,
        section: 1,
        position: 2,
        name: 'Wetlands on the map',
        externalurl: 'https://www.openstreetmap.org/search?query=wetland',
        completion: { view: true },
    },
    {
        id: 3,
        course,
        section: 3,
        position: 8,
        name: 'The tide tables',
        intro: '<p>Look up the day before you go: the boardwalk is under water at spring tide.</p>',
        externalurl: 'https://tides.example/tables.zip',
    },
]);

// The filename is what the site shows, and content is the path of the source, so the two may
// differ. Resource 3 is a small website whose files keep their folders, while a file without a
// filepath lies at the top. Resource 4 should keep its single file: the change below takes the
// first one it finds there and turns it into another picture.
resources.add(() => [
    {
        id: 1,
        course,
        section: 2,
        position: 2,
        name: 'Carbon in the mud',
        completion: { view: true },
        files: [{ filename: 'Carbon in the mud.pdf', content: 'documents/carbon-in-the-mud.pdf' }],
    },
    {
        id: 2,
        course,
        section: 4,
        position: 1,
        name: 'What to bring',
        completion: 'manual',
        files: [{ filename: 'Field kit.pdf', content: 'documents/field-kit.pdf' }],
    },
    {
        id: 3,
        course,
        section: 4,
        position: 5,
        name: 'A walk along the water',
        files: [
            { filename: 'index.html', content: 'water-walk/index.html' },
            { filename: 'second-hide.html', content: 'water-walk/second-hide.html' },
            { filepath: '/style/', filename: 'walk.css', content: 'water-walk/style/walk.css' },
            { filepath: '/pictures/', filename: 'reedbed.jpg', content: 'courses/reedbed.jpg' },
        ],
    },
    {
        id: 4,
        course,
        section: 3,
        position: 6,
        name: 'Moorhen, up close',
        files: [{ filename: 'Moorhen.jpg', content: 'courses/moorhen.jpg' }],
    },
    {
        id: 5,
        course,
        section: 3,
        position: 7,
        name: 'Water rising at the north gate',
        files: [{ filename: 'Water rising.webm', content: 'courses/water-rising.webm' }],
    },
]);

// Folders nest through filepath, which begins and ends with a slash. "Maps #1" has a space and a
// hash in its name, so its address must be encoded: a bare hash would cut it off.
folders.add(() => [
    {
        id: 1,
        course,
        section: 3,
        position: 2,
        name: 'Pictures and lists',
        intro: '<p>Print the list, or keep it on your phone: there is no signal out there.</p>',
        showdescription: true,
        completion: { view: true },
        files: [
            { filename: 'Plant list.pdf', content: 'documents/plant-list.pdf' },
            { filepath: '/Pictures/', filename: 'Moorhen.jpg', content: 'courses/moorhen.jpg' },
            { filepath: '/Pictures/', filename: 'Reedbed.jpg', content: 'courses/reedbed.jpg' },
            { filepath: '/Pictures/Maps #1/', filename: 'The way there.svg', content: 'people/sofia.svg' },
        ],
    },
]);

// Only the boat has a limit, of 8 places. The first option is given in English and German, the
// others as plain text. Making a choice completes the activity.
choices.add(() => [
    {
        id: 1,
        course,
        section: 1,
        position: 3,
        name: 'Which day suits you for the field day?',
        intro: '<p>We go as soon as most of you can come. Places in the boat are few.</p>',
        options: [
            { text: multilang('Friday', 'Freitag') },
            { text: 'Saturday' },
            { text: 'Sunday, by boat', limit: 8 },
        ],
        completion: { completionsubmit: 1 },
    },
]);

// Each inner array is one page of the quiz. The description is not a question, so the five
// promised in its text are the other entries. In the question with several answers the fractions
// add up: both right ones give 1, one right and one wrong give 0. An option without a fraction is
// wrong, but a short answer without one is fully right. The stars let "*peat*" match "dry peat"
// too. The overall feedback runs from the highest share down to 0: with 5.5 of 10 points you read
// "Well on the way", yet miss the pass grade of 6.
quizzes.add(() => [
    {
        id: 1,
        course,
        section: 2,
        position: 3,
        name: 'Water and soil: check yourself',
        timeopen: daysAgo(7),
        timeclose: daysAhead(21),
        grade: 10,
        gradepass: 6,
        completion: { grade: true, passgrade: true },
        pages: [
            [
                {
                    type: 'description',
                    text: '<p>Five questions, and all of them are in the pages above. You can look.</p>',
                },
                {
                    type: 'truefalse',
                    text: '<p>Mud at the bottom of a wetland holds plenty of oxygen.</p>',
                    isTrue: false,
                    feedback: '<p>Hardly any: that is why nothing rots, and why it remembers.</p>',
                },
                {
                    type: 'multichoice',
                    text: '<p>Which gas do you smell when you step into black mud?</p>',
                    options: [
                        { text: 'Hydrogen sulphide', fraction: 1, feedback: 'Rotten eggs: well smelled.' },
                        { text: 'Carbon dioxide', feedback: 'It has no smell.' },
                        { text: 'Methane', feedback: 'It is there, but it has no smell.' },
                    ],
                },
            ],
            [
                {
                    type: 'shortanswer',
                    text: '<p>What are the dead plants called that pile up in a bog and burn when they are dry?</p>',
                    answers: [
                        { text: '*peat*' },
                        { text: '*turf*', fraction: 0.5, feedback: 'In some places. In this course we say peat.' },
                    ],
                },
                {
                    type: 'multichoice',
                    multiple: true,
                    text: '<p>What does a wetland do for the river below it?</p>',
                    options: [
                        { text: 'It holds back floods', fraction: 0.5 },
                        { text: 'It keeps dirt out of the water', fraction: 0.5 },
                        { text: 'It makes the river saltier', fraction: -0.5 },
                        { text: 'It warms the river in winter', fraction: -0.5 },
                    ],
                },
            ],
            [
                {
                    type: 'shortanswer',
                    text: '<p>Which number on the pH scale is neither sour nor soapy? It is _____.</p>',
                    answers: [{ text: '7' }, { text: 'seven' }],
                    generalfeedback: '<p>Bogs are near 4, like tomato juice.</p>',
                },
            ],
        ],
        overallfeedback: [
            { from: 0.8, text: '<p>You could lead the field day.</p>' },
            { from: 0.5, text: '<p>Well on the way. Read “Why mud remembers” once more.</p>' },
            { from: 0, text: '<p>Have another look at the pages of this section, and come back.</p>' },
        ],
    },
]);

// Opens once page 1 has been viewed, and takes text, up to five files and comments. Submissions
// begin as drafts. Completion asks for both a submission and a grade, so handing in is not enough
// by itself. It is due in 9 days, before the date of the section that follows the field day.
assignments.add(() => [
    {
        id: 1,
        course,
        section: 4,
        position: 2,
        name: 'Field notes',
        intro: '<p>One page: what you saw, where, and what surprised you. A drawing counts for half a page.</p>',
        showdescription: true,
        duedate: daysAhead(9),
        accepts: { text: true, files: 5, comments: true },
        submissiondrafts: true,
        grade: 100,
        completion: { completionsubmit: 1, grade: true },
        restriction: { after: TIMETABLE },
    },
]);

// Edits the rows of a site that is already built: a page, a file and a section summary. It can run
// more than once, since each step finds its row by something the change leaves alone: an id, a
// context or a section number.
defineChange(site => {
    // The remainder runs from 0 to 19, so the level lies between 40 and 59 cm. A clock value
    // ending in 47 gives 7, and so 47 cm. It varies with the time of the change, so two runs can
    // differ.
    const level = 40 + (now() % 20);

    // The number 5 is the water level log. The text is replaced as a whole, so the old reading is
    // written out again under the new one.
    updatePage(
        site,
        5,
        `<p>Today: <strong>${level} cm</strong>.</p><p>Six days ago: <strong>42 cm</strong>, rising.</p>`,
    );

    // One file takes the place of another.
    const moorhen = site.files.first({ contextid: contextId('module', getModuleId('resource', 4)) });
    // The row is changed in place, so it keeps its context while name, picture and time are new.
    // If no file is found, the values go into an empty object that is then dropped, and nothing
    // happens.
    Object.assign(moorhen ?? {}, { filename: 'Reeds.jpg', content: 'courses/reedbed.jpg', timemodified: now() });

    // Unlike the file above, the section must exist: without a match this line throws. Number 4 is
    // Field day, whose first summary, "Bring boots.", is kept at the start of the new one.
    site.rows(sections).all.find(section => section.course === course && section.number === 4)!.summary =
        '<p>Bring boots. <strong>New:</strong> we meet at 9:15, not at 9:30.</p>';
});
