/*
 * Lists the blocks that appear on the dashboard, on the page of own courses, on the site home and
 * on a course page. Small rows come from a helper, and blocks with ready HTML get their content
 * added on top. Ids are handed out last, over the finished list. The list is the same for every
 * catalogue; only the presence of plugins changes it.
 */
import { defineTable } from '../kit/table';
import { COURSES, SITE_HOME_ID } from './courses';

/** A block on the dashboard, on the page of own courses, or on a course page. */
export interface Block {
    /**
     * Position in the finished list, counted from 1. It is not stable: with plugins "tide" has id
     * 1 and the course overview id 2, without them the course overview has id 1. Don't refer to a
     * block by a fixed number.
     */
    id: number;
    /**
     * The kind of block, which need not be unique: "myoverview" stands both on the dashboard and
     * on the page of own courses.
     */
    name: string;
    /** A course id, or the name of a page: "__default" is the dashboard. */
    place: number | '__default' | '__courses';
    region: string;
    title: string;
    /** HTML, for blocks whose content the site writes. */
    content?: string;
    configs?: Record<string, unknown>;
}

/** Blocks that the site writes whole, with their titles. */
const PRE_RENDERED = [
    ['activity_results', 'Best bird lists', '<ol><li>Maya</li><li>Tomás</li><li>Chloé</li></ol>'],
    ['badges', 'Latest badges', '<p>You have no badges to display yet.</p>'],
    ['blog_menu', 'Blog menu', '<ul><li><a href="/blog/index.php">View all entries</a></li></ul>'],
    ['blog_recent', 'Recent blog entries', '<p>Somebody has written about <em>mud</em> again.</p>'],
    ['blog_tags', 'Blog tags', '<p>birds, bread &amp; boats</p>'],
    ['glossary_random', 'Word of the day', '<p><strong>Riparian</strong>: of the bank of a river.</p>'],
    ['news_items', 'Latest announcements', '<p>The library stays open until nine this week.</p>'],
    ['recent_activity', 'Recent activity', '<p>No recent activity.</p>'],
    ['rss_client', 'Weather of the coast', '<ul><li>Wind from the west, showers later</li></ul>'],
    ['tags', 'Tags', '<p>wetland, German, field work</p>'],
];

/**
 * The order of the entries decides the ids, so a block put in the middle moves the ids of all that
 * follow. Entries with content spread the result of the helper first and then add the HTML. The
 * final map writes the id that the helper leaves out.
 */
export const blocks = defineTable<Block>('block_instances', ({ hasPlugins }) =>
    [
        ...(hasPlugins ? [block('tide', '__default', 'content', 'Tide')] : []),
        block('myoverview', '__default', 'content', 'Course overview'),
        block('timeline', '__default', 'side-pre', 'Timeline'),
        block('recentlyaccessedcourses', '__default', 'side-pre', 'Recently accessed courses'),
        block('starredcourses', '__default', 'side-pre', 'Starred courses'),
        block('recentlyaccesseditems', '__default', 'side-pre', 'Recently accessed items'),
        block('calendar_month', '__default', 'side-pre', 'Calendar'),
        block('calendar_upcoming', '__default', 'side-pre', 'Upcoming events'),
        block('course_list', '__default', 'side-pre', 'My courses'),
        block('lp', '__default', 'side-pre', 'Learning plans'),
        block('private_files', '__default', 'side-pre', 'Private files'),
        ...PRE_RENDERED.map(([name, title, content]) => ({
            ...block(name, '__default', 'side-pre', title),
            content,
        })),
        block('myoverview', '__courses', 'content', 'Course overview'),
        block('site_main_menu', SITE_HOME_ID, 'side-pre', 'Main menu'),
        block('activity_modules', COURSES.wetlands, 'side-pre', 'Activities'),
        block('completionstatus', COURSES.wetlands, 'side-pre', 'Course completion status'),
        block('selfcompletion', COURSES.wetlands, 'side-pre', 'Self completion'),
        block('comments', COURSES.wetlands, 'side-pre', 'Comments'),
        {
            ...block('online_users', COURSES.wetlands, 'side-pre', 'People online'),
            content: '<p>3 people in the last five minutes</p><ul><li>Ines</li><li>Tom</li><li>You</li></ul>',
        },
        {
            ...block('html', COURSES.wetlands, 'side-pre', 'Tide table'),
            content: '<p>High water on the field day: <strong>11:40</strong>. Boots, please.</p>',
        },
    ].map((item, index) => ({ ...item, id: index + 1 })),
);

/**
 * Makes a row without an id, since its position is not known yet. Content is left out as well, so
 * callers that have HTML must add it themselves.
 */
function block(name: string, place: Block['place'], region: string, title: string): Omit<Block, 'id'> {
    return { name, place, region, title };
}
