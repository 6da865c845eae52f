/*
 * Adds one book to the wetlands course, with its chapters and the pictures they show. A chapter's
 * text names a picture by a placeholder address, and the files list at the end supplies it under
 * that chapter's id, so text, chapter id and file entry have to change together. One chapter also
 * links straight to another, through the book's module id and the chapter's own id.
 */
import { getModuleId } from '../../kit/activities';
import { books } from '../activities/book';
import { COURSES } from '../courses';

/**
 * Both values go into the markup as they are: a double quote in either would end its attribute
 * early. The file may carry a folder or a query, as its two callers show.
 */
const picture = (file: string, alt: string): string => `<p><img src="@@PLUGINFILE@@/${file}" alt="${alt}"></p>`;

// The order of the array is the order of reading: a subchapter belongs to the nearest full chapter
// above it, so 13 and 14 sit under 12, and 17 under 16. The link in chapter 11 repeats this book's
// id 1 and the moorhen's id 13 by hand. In files, itemid is the chapter id. The folder of
// "pictures/the reedbed.jpg" moves into filepath, space and all stays in filename, and
// "?forcedownload=1" belongs to the address, not to the name of the stored file.
books.add(({ url }) => [
    {
        id: 1,
        course: COURSES.wetlands,
        section: 1,
        position: 4,
        name: 'Field guide: who lives here',
        intro: '<p>Small enough for a pocket. Download it before you go: there is no signal between the hides.</p>',
        completion: { view: true },
        chapters: [
            {
                id: 11,
                title: 'How to use this guide',
                content:
                    '<p>Look first, then listen, then read. Most birds are gone when you begin with the book.</p>' +
                    `<p>Short on time? Go on to the <a href="${url}/mod/book/view.php?id=${getModuleId('book', 1)}&amp;chapterid=13">` +
                    'moorhen</a>: you will meet her first.</p>' +
                    '<ul><li><strong>Size</strong>: smaller or larger than a blackbird?</li>' +
                    '<li><strong>Place</strong>: on the water, in the reeds, or above them?</li>' +
                    '<li><strong>Manner</strong>: does it dive, wade or sulk?</li></ul>',
            },
            {
                id: 12,
                title: 'Birds of the <em>open water</em>',
                content: `${picture('pictures/the reedbed.jpg', 'A reedbed in the morning')}<p>They float, and so they are easy to count. Begin here.</p>`,
            },
            {
                id: 13,
                isSubchapter: true,
                title: 'Moorhen',
                tags: ['Birds', 'Open water'],
                content:
                    `${picture('moorhen.jpg?forcedownload=1', 'A moorhen among reeds')}` +
                    '<p>A red shield above the bill, and a white line along the side. She nods while she swims, as if she ' +
                    'agreed with everything.</p><p>Her call is a single wet <em>kurruk</em>, mostly from where you can’t see her.</p>',
            },
            {
                id: 14,
                isSubchapter: true,
                title: 'Coot',
                content:
                    '<p>Black all over, with a white shield. He quarrels. If two birds chase each other across the water with ' +
                    'much splashing and no result, they are coots.</p>',
            },
            {
                id: 15,
                hidden: true,
                title: 'Grebes (not ready)',
                content: '<p>Pictures are missing.</p>',
            },
            {
                id: 16,
                title: 'Birds of the reeds',
                content:
                    '<p>You will hear them for a week before you see one. That is normal.</p>' +
                    '<table><tr><th>Bird</th><th>Song</th></tr><tr><td>Reed warbler</td><td>Steady, like somebody knitting</td></tr>' +
                    '<tr><td>Sedge warbler</td><td>The same, but in a hurry</td></tr><tr><td>Bittern</td><td>A bottle, blown across</td></tr></table>',
            },
            {
                id: 17,
                isSubchapter: true,
                title: 'Bittern',
                content:
                    '<p>She stands between the stalks with her bill to the sky and sways when they sway. Whoever has seen one ' +
                    'may skip the next chapter.</p>',
            },
            {
                id: 18,
                title: 'What to write down',
                tags: ['Field work'],
                content:
                    '<p>Date, place, weather, what you saw and how sure you are. “Probably a coot” is a good note.</p>',
            },
        ],
        files: [
            {
                filearea: 'chapter',
                itemid: 12,
                filepath: '/pictures/',
                filename: 'the reedbed.jpg',
                content: 'courses/reedbed.jpg',
            },
            { filearea: 'chapter', itemid: 13, filename: 'moorhen.jpg', content: 'courses/moorhen.jpg' },
        ],
    },
]);
