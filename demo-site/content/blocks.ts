import { defineTable } from '../kit/table';
import { COURSES } from './courses';

/** A block on the dashboard, on the page of own courses, or on a course page. */
export interface Block {
    id: number;
    name: string;
    /** A course id, or the name of a page: "__default" is the dashboard. */
    place: number | '__default' | '__courses';
    region: string;
    title: string;
    /** HTML, for blocks whose content the site writes. */
    content?: string;
    configs?: Record<string, unknown>;
}

export const blocks = defineTable<Block>('block_instances', () =>
    [
        block('myoverview', '__default', 'content', 'Course overview'),
        block('timeline', '__default', 'side-pre', 'Timeline'),
        block('recentlyaccessedcourses', '__default', 'side-pre', 'Recently accessed courses'),
        block('starredcourses', '__default', 'side-pre', 'Starred courses'),
        block('recentlyaccesseditems', '__default', 'side-pre', 'Recently accessed items'),
        block('calendar_month', '__default', 'side-pre', 'Calendar'),
        block('myoverview', '__courses', 'content', 'Course overview'),
        block('activity_modules', COURSES.wetlands, 'side-pre', 'Activities'),
        block('completionstatus', COURSES.wetlands, 'side-pre', 'Course completion status'),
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

function block(name: string, place: Block['place'], region: string, title: string): Omit<Block, 'id'> {
    return { name, place, region, title };
}
