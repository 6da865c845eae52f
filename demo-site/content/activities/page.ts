import { defineActivityType, getModuleId, type Activity } from '../../kit/activities';
import { FILE_PLACEHOLDER } from '../../kit/call';
import { daysAgo, now } from '../../kit/clock';
import { contextId } from '../../kit/contexts';
import type { Site } from '../../site';
import { defineFiles } from '../files';

export interface Page extends Activity {
    /** HTML. Its pictures are files of the area "content", named with the placeholder "@@PLUGINFILE@@". */
    content: string;
}

export const pages = defineActivityType<Page>('page', { plural: 'Pages' });

const getArea = (page: Page): { contextid: number; component: string; filearea: string } => ({
    contextid: contextId('module', getModuleId('page', page.id)),
    component: 'mod_page',
    filearea: 'content',
});

// The text of a page is a file itself, which names the pictures beside it.
defineFiles(site =>
    site.rows(pages).all.map(page => ({
        ...getArea(page),
        filepath: '/',
        filename: 'index.html',
        timemodified: page.timemodified ?? daysAgo(30),
        content: () => Buffer.from(page.content.replaceAll(`${FILE_PLACEHOLDER}/`, '')),
    })),
);

/** Writes a page anew, as a teacher does. */
export function updatePage(site: Site, id: number, content: string): void {
    const page = Object.assign(site.rows(pages).get(id), { content, timemodified: now() });
    Object.assign(site.files.first({ ...getArea(page), filename: 'index.html' }) ?? {}, { timemodified: now() });
}
