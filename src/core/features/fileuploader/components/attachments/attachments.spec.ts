/*
 * Renders the attachments component for a test site and checks which files it lists and which size
 * limit it shows. Copies go into the draft folder before rendering, because the component reads
 * that folder as it starts. Restoring them and reading the course's limit both go on after
 * rendering, so the tests poll for the outcome.
 */
import { ElementRef } from '@angular/core';
import { storeWork } from '@core/classes/outbox/store-work';
import { sendForm } from '@core/features/editor/classes/send-form';
import { CoreCourses } from '@core/features/courses/services/courses';
import type { CourseDetailsRecord } from '@core/features/courses/services/types';
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { CoreFile } from '@core/services/file';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useFilepool } from '../../../../../testing/unit/filepool';
import { render } from '../../../../../testing/unit/render';
import { getDraftFolder } from '../../services/fileuploader/form-files';
import { CoreAttachmentsComponent } from './attachments';

const POSTS = { name: 'Test', version: 1, tables: [{ name: 'posts', columns: [{ name: 'text' }] }] };
const pool = useFilepool([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA, POSTS] }]);

it('has what was chosen before the app closed again, and nothing twice that was saved by then', async () => {
    const folder = getDraftFolder('assign/5/draft');
    const now = Math.ceil(Date.now() / 1000);
    // The copies are written after `now` was taken, so five seconds more make the site's file the
    // newer one, while `now - 60` makes it older than its copy.
    const onSite = (filename: string, filesize: number, timemodified = now + 5) => ({
        ...{ filename, filesize, timemodified },
        fileurl: `${pool.server.url}/pluginfile.php/5/${filename}`,
    });

    // Matches `Saved.txt` by its lower-case name, its 5 bytes and its time, so it counts as saved.
    // The photo has 17 bytes against 5, so it stays under a new name.
    await CoreFile.writeFile(`${folder}/saved.txt`, 'saved');
    await CoreFile.writeFile(`${folder}/photo.jpg`, 'a photo of my own');
    await CoreFile.writeFile(`${folder}/notes.txt`, 'notes');
    // It was to take the place of the one on the site.
    await CoreFile.writeFile(`${folder}/poem.txt`, 'mists');

    const form = render(pool.app, CoreAttachmentsComponent, {
        files: [onSite('Saved.txt', 5), onSite('photo.jpg', 5), onSite('poem.txt', 5, now - 60)],
        component: 'assign',
        componentId: 5,
        draftId: 'draft',
    });
    const getNames = (): string[] => form.instance.files.map(file => CoreFile.getFileName(file) ?? '');

    await expect
        .poll(() => getNames().sort())
        .toEqual(['Saved.txt', 'notes.txt', 'photo(1).jpg', 'photo.jpg', 'poem(1).txt', 'poem.txt']);
    form.destroy();
});

// A `maxSize` of 0 leaves the limit to the course. Otherwise the smaller one counts, so 4096 and
// 2048 give 2 KB, unless the course has 0, which sets no limit.
it.each([
    { maxSize: 0, course: 2048, shown: '2 KB' },
    { maxSize: 1024, course: 2048, shown: '1 KB' },
    { maxSize: 4096, course: 2048, shown: '2 KB' },
    { maxSize: 4096, course: 0, shown: '4 KB' },
])('says how large a file may be: $shown', async ({ maxSize, course, shown }) => {
    vi.spyOn(CoreCourses.instance, 'getCourseByField').mockResolvedValue({
        maxbytes: course,
    } as CourseDetailsRecord);
    const form = render(pool.app, CoreAttachmentsComponent, { maxSize, courseId: 7 });

    await expect.poll(() => form.instance['readableSizeLimit']).toBe(shown);
    form.destroy();
});

it('has nothing of a post whose sending was cut short by the end of the app, and all that the site has refused', async () => {
    const folder = getDraftFolder('forum/5/new');
    const open = () => {
        const element = document.body.appendChild(document.createElement('form'));
        const form = render(pool.app, CoreAttachmentsComponent, { component: 'forum', componentId: 5, draftId: 'new' });
        // The component looks for its closest form only when an event arrives, so it can move here
        // after rendering. Elsewhere it would take the event for another form's.
        element.append(form.location.nativeElement);

        return {
            element: new ElementRef(element),
            form,
            getNames: () => form.instance.files.map(CoreFile.getFileName),
        };
    };
    const site = await CoreSites.getSite(pool.siteId);
    const send = (element: ElementRef<HTMLElement>, answer: Promise<void>) =>
        sendForm(element, undefined, pool.siteId, async () => {
            await storeWork(site, 'posts', [{ text: 'Look' }]);
            await answer;
        });

    await CoreFile.writeFile(`${folder}/photo.jpg`, 'a photo');
    const first = open();
    await expect.poll(first.getNames).toEqual(['photo.jpg']);
    await expect(send(first.element, Promise.reject(new Error('Closed')))).rejects.toThrow('Closed');
    first.form.destroy();

    const second = open();
    await expect.poll(second.getNames).toEqual(['photo.jpg']);
    void send(second.element, new Promise(() => undefined));
    // The refused attempt has left a row too, so a count of 2 shows that this sending has stored
    // its own before the component goes.
    await expect.poll(() => site.getDb().countRecords('posts')).toBe(2);
    second.form.destroy();

    await CoreFile.writeFile(`${folder}/next.jpg`, 'another');
    const third = open();
    // The list starts out empty, so expecting no files could pass before the folder was read. The
    // new file proves that restoring has run without bringing back `photo.jpg`.
    await expect.poll(third.getNames).toEqual(['next.jpg']);
    third.form.destroy();
});
