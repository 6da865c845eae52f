/*
 * Turns the chapters of books into files, into the contents of a module and into entries of a tag
 * area. Every chapter becomes an `index.html`, hidden or not; `getVisibleChapters` then decides
 * for both the contents and the tags what the caller gets. The contents begin with a table of
 * contents in JSON, whose links have to match the paths given to the files after it.
 */
import type { BookNavStyle, BookNumbering } from '../../../src/core/site-protocol/book';
import { canAccessCourse, isTeacher } from '../../kit/access';
import { type Activity, defineActivityType, getModuleId, type ModuleContent } from '../../kit/activities';
import { FILE_PLACEHOLDER, type GuestCall } from '../../kit/call';
import { daysAgo } from '../../kit/clock';
import { contextId } from '../../kit/contexts';
import { describeContent } from '../../kit/modules';
import { defineTagArea, describeTags } from '../../kit/tags';
import { defineFiles } from '../files';

export interface Chapter {
    /** Unique on the whole site. */
    id: number;
    title: string;
    /** HTML. Its pictures are files of the area "chapter" with the chapter's id, named with the placeholder "@@PLUGINFILE@@". */
    content: string;
    /** Belongs to the chapter before it that is none. */
    isSubchapter?: boolean;
    /** Only teachers see it. */
    hidden?: boolean;
    tags?: string[];
}

export interface Book extends Activity {
    chapters: Chapter[];
    numbering?: BookNumbering;
    navstyle?: BookNavStyle;
}

interface TocItem {
    title: string;
    href: string;
    level: number;
    hidden: string;
    /**
     * Filled for top-level items only, as nesting goes one level deep.
     */
    subitems: TocItem[];
}

export const books = defineActivityType<Book>('book', {
    plural: 'Books',
    contents: (book, call) => {
        const contextid = contextId('module', getModuleId('book', book.id));
        // The structure and the files are built from this same list, so a hidden chapter is
        // missing from both.
        const chapters = getVisibleChapters(book, call);

        // Files are stored under "/" with the chapter's id as `itemid`. Putting the id in front of
        // the path keeps chapters apart and fits the links of the structure: the page of chapter 7
        // becomes "/7/index.html". Tags go with the page, not with its pictures.
        return [
            describeStructure(chapters),
            ...chapters.flatMap(({ id, tags = [] }) =>
                call.site.files.where({ contextid, filearea: 'chapter', itemid: id }).map(file => ({
                    ...describeContent(call, file),
                    filepath: `/${id}${file.filepath}`,
                    ...(file.filename === 'index.html' && {
                        tags: describeTags(call.site, tags, id, contextid),
                    }),
                })),
            ),
        ];
    },
});

defineTagArea('mod_book/book_chapters', call =>
    call.site
        .rows(books)
        .all.filter(({ course }) => canAccessCourse(call.site, call.user, course))
        .flatMap(book =>
            getVisibleChapters(book, call).map(({ id, title, tags = [] }) => ({
                tags,
                name: title,
                url: `${call.site.url}/mod/book/view.php?id=${getModuleId('book', book.id)}&amp;chapterid=${id}`,
                details: book.name,
            })),
        ),
);

// Each chapter is a page that names the pictures beside it.
defineFiles(site =>
    site.rows(books).all.flatMap(book =>
        book.chapters.map(({ id, title, content, isSubchapter }) => ({
            contextid: contextId('module', getModuleId('book', book.id)),
            component: 'mod_book',
            filearea: 'chapter',
            itemid: id,
            filepath: '/',
            filename: 'index.html',
            timemodified: book.timemodified ?? daysAgo(30),
            // Without the placeholder and its slash, a picture's address is just its file name,
            // which resolves to the file beside the page.
            content: () => {
                const level = isSubchapter ? 4 : 3;

                return Buffer.from(`<h${level}>${title}</h${level}>${content.replaceAll(`${FILE_PLACEHOLDER}/`, '')}`);
            },
        })),
    ),
);

export function getVisibleChapters({ course, chapters }: Book, { site, user }: GuestCall): Chapter[] {
    // Calls without a user are treated like those of students. Teachers get the book's own array,
    // not a copy, so callers must not change it.
    return user && isTeacher(site, user, course) ? chapters : chapters.filter(({ hidden }) => !hidden);
}

function describeStructure(chapters: Chapter[]): ModuleContent {
    const toc: TocItem[] = [];

    for (const { id, title, isSubchapter, hidden } of chapters) {
        // A subchapter goes into the latest top-level item: A, subchapter B, C gives A with B
        // inside, then C. If nothing comes before it, `toc.at(-1)` is undefined and it lands at
        // the top, still with level 1.
        const siblings = (isSubchapter && toc.at(-1)?.subitems) || toc;

        siblings.push({
            title,
            href: `${id}/index.html`,
            level: Number(!!isSubchapter),
            hidden: hidden ? '1' : '0',
            subitems: [],
        });
    }

    // The table of contents travels as text inside `content`; with no visible chapters it is "[]".
    return {
        type: 'content',
        filename: 'structure',
        filepath: '/',
        filesize: 0,
        content: JSON.stringify(toc),
        timecreated: 0,
        timemodified: 0,
        sortorder: 0,
        userid: null,
        author: null,
        license: null,
    };
}
