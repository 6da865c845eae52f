/*
 * Fills the demo site with three databases and the entries inside them. The definitions go to
 * databases.add with their fields, templates and files, and the rows go to addDatabaseEntries. A
 * row finds its database by id and its fields by position, counted from 1 in the fields list. Both
 * calls pass a callback instead of a finished list, so the receiver decides when the data is
 * built.
 */
import { GROUP_MODES } from '../../../src/core/site-protocol/groups';
import { daysAgo } from '../../kit/clock';
import { addDatabaseEntries, databases } from '../activities/data';
import { COURSES, multilang } from '../courses';
import { AUDIENCE_IDS, TEACHER_ID } from '../people';

/**
 * The definitions and the rows share these ids, and a row names its database by nothing else, so a
 * number has to change here and not in a single place below.
 */
const SIGHTINGS = 1;
/**
 * The 2000 rows of this database are computed from their index. Pages stay between 80 and 979: row
 * 0 gives 80, row 1 gives 117, and row 25 wraps to 80 + 925 % 900 = 105. The created time grows by
 * one per row, so no two books share it as long as daysAgo(200) stays the same during the build.
 */
const BOOKS = 2;
const SAYINGS = 3;

databases.add(() => [
    {
        id: SIGHTINGS,
        course: COURSES.wetlands,
        section: 2,
        name: 'Who lives in the marsh?',
        intro: '<p>Add what you have seen, with a picture if it held still.</p>',
        comments: true,
        approval: true,
        rated: 5,
        fields: [
            { type: 'text', name: 'Name', required: true },
            { type: 'picture', name: 'Picture' },
            { type: 'menu', name: 'Kind', param1: 'Bird\nFrog\nInsect\nPlant' },
            { type: 'date', name: 'Seen on' },
            { type: 'latlong', name: 'Place' },
            { type: 'number', name: 'How many (about)' },
            { type: 'checkbox', name: 'What did it do?', param1: 'Sleep\r\nSing\r\nEat\r\nHide' },
            { type: 'radiobutton', name: 'Was it afraid?', param1: 'Yes\nNo' },
            { type: 'multimenu', name: 'Weather', param1: 'Sun\nRain\nWind' },
            { type: 'textarea', name: 'Story' },
            { type: 'url', name: 'Read more', param1: '1' },
            { type: 'file', name: 'Recording' },
        ],
        templates: {
            listtemplateheader: '<h3 style="width: 1200px">Sightings {{7*7}}</h3>',
            listtemplate:
                '<table><tbody><tr class="##approvalstatus##"><td>[[Picture]]</td><td><strong>[[name]]</strong> ([[Kind]])<br>[[Seen on]] } <em hidden [hidden]="true" (click)="alert(1)">##user##</em></td><td>##actionsmenu##</td></tr></tbody></table>',
            listtemplatefooter: '<p><small>Be gentle.</small></p>',
        },
        files: [
            { filearea: 'content', itemid: 1, filename: 'picture.svg', content: drawFrog() },
            { filearea: 'content10', itemid: 1, filename: 'leaf.svg', content: drawFrog() },
        ],
    },
    {
        id: BOOKS,
        course: COURSES.lectures,
        section: 1,
        name: 'Books that the speakers named',
        fields: [
            { type: 'text', name: 'Title', required: true },
            { type: 'text', name: 'Author' },
            { type: 'number', name: 'Pages' },
        ],
    },
    {
        id: SAYINGS,
        course: COURSES.weather,
        section: 0,
        name: 'What they say about the weather',
        intro: '<p>Ask somebody who works outside.</p>',
        groupmode: GROUP_MODES.VISIBLE,
        requiredToView: 1,
        fields: [
            { type: 'text', name: 'Saying', required: true },
            { type: 'text', name: 'Where from', description: 'A country or a <em>valley</em>' },
            { type: 'menu', name: 'Is it true?', param1: 'Always\nSometimes\nNever' },
        ],
        templates: {
            listtemplate: '<p><a href="##moreurl##" title="[[Saying]]">[[Saying]]</a> ##user## ##actionsmenu##</p><hr>',
            singletemplate:
                '<div style="float: right; width: 700px">##userpicture##</div><h3>[[Saying]]</h3><dl><dt>[[Where from#name]]</dt><dd>[[Where from]]</dd></dl>##otherfields##<p>##edit## ##delete## ##timeadded##</p>',
            asearchtemplate: '<p>[[Saying#name]] [[Saying]]</p><p>Who? ##firstname## ##lastname##</p>##tags##',
            addtemplate:
                '<table border="1" width="900"><tr><td width="400"><label for="[[Saying#id]]">[[Saying#name]]</label></td><td>[[Saying]]</td></tr><tr><td><label>[[Where from#name]]</label><br><small>[[Where from#description]]</small></td><td>[[Where from]]</td></tr></table>##otherfields## ##tags##',
        },
    },
]);

// Values are lists because some field types need more than one part: a place has two numbers, a
// link has an address and a text, a picture has a file name and a description. Several ticked
// options share one string, as in Sing##Hide. Months in Date.UTC count from 0, so 4 is May, and
// the division by 1000 turns milliseconds into seconds. A field without a value is left out, as
// field 12 is in both sightings. The casts to [string] keep one-element tuples where the compiler
// could widen the literal to string[].
addDatabaseEntries(() => [
    {
        database: SIGHTINGS,
        user: TEACHER_ID,
        group: 0,
        created: daysAgo(9),
        modified: daysAgo(9),
        approved: true,
        tags: ['birds'],
        values: {
            1: ['Tree frog'],
            2: ['picture.svg', 'A frog on a leaf'],
            3: ['Frog'],
            4: [String(Date.UTC(2026, 4, 2) / 1000)],
            5: ['52.51', '13.39'],
            6: ['3'],
            7: ['Sing##Hide'],
            8: ['No'],
            9: ['Rain'],
            10: [
                `<p>${multilang('It sat <em>still</em>.', 'Er saß <em>still</em>.')} <img src="@@PLUGINFILE@@/leaf.svg" alt="Its leaf" width="60"></p>`,
            ],
            11: ['https://example.org/frogs', 'All about frogs'],
        },
    },
    {
        database: SIGHTINGS,
        user: 4,
        group: 0,
        created: daysAgo(3),
        modified: daysAgo(3),
        approved: false,
        values: { 1: ['{{7*7}} <img src=x onerror=alert(1)> [[Kind]]'], 3: ['Insect'], 6: ['1'] },
    },
    ...Array.from({ length: 2000 }, (_, index) => ({
        database: BOOKS,
        user: AUDIENCE_IDS[index % AUDIENCE_IDS.length],
        group: 0,
        created: daysAgo(200) + index,
        modified: daysAgo(200) + index,
        approved: true,
        values: {
            1: [`Volume ${index + 1}`] as [string],
            2: [['Woolf', 'Achebe', 'Kafka', 'Lem'][index % 4]] as [string],
            3: [String(80 + ((index * 37) % 900))] as [string],
        },
    })),
    ...Array.from({ length: 40 }, (_, index) => ({
        database: SAYINGS,
        user: 5 + (index % 4),
        // Tuesday, with two pages, and Thursday.
        group: index < 30 ? 3 : 4,
        created: daysAgo(20) + index,
        modified: daysAgo(20) + index,
        approved: true,
        values: { 1: [`Saying ${index + 1}`] as [string], 2: ['The hills'] as [string] },
    })),
]);

/**
 * A function declaration is hoisted, so the callback above can call this even if it runs before
 * the module has reached this line. Each call returns a new Buffer.
 */
function drawFrog(): Buffer {
    return Buffer.from(
        '<svg xmlns="http://www.w3.org/2000/svg" width="160" height="120"><rect width="160" height="120" fill="#cfe8d0"/><ellipse cx="80" cy="70" rx="42" ry="28" fill="#3f8f4f"/><circle cx="62" cy="42" r="11" fill="#3f8f4f"/><circle cx="98" cy="42" r="11" fill="#3f8f4f"/></svg>',
    );
}
