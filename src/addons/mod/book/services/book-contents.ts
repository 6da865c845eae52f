import type { ModuleContentFile } from '@core/features/course/services/types';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreUrl } from '@core/singletons/url';

// A book reaches the app as a list of files. The first entry tells its structure.

/** A chapter as the site tells it. */
export interface BookTocItem {
    title: string;

    /** Such as "12/index.html". */
    href: string;
    level: number;
    hidden?: string | number;
    subitems?: BookTocItem[];
}

export interface BookChapterEntry {
    id: number;
    title: string;
    level: number;

    /** Such as "1.2." or "1.x.". */
    indexNumber: string;

    /** Only teachers see it. */
    hidden: boolean;
}

export interface BookChapterFiles {
    /** Address of the chapter's text. */
    indexUrl?: string;
    tags?: ModuleContentFile['tags'];

    /** Addresses of its other files, by their places beside the text. */
    paths: Record<string, string>;
}

/** By chapter ids. */
export type BookContentsMap = Record<string, BookChapterFiles>;

export const getToc = (contents: ModuleContentFile[] = []): BookTocItem[] =>
    CoreTextUtils.parseJSON<BookTocItem[]>(contents[0]?.content ?? '[]', []);

/** The chapters in the order of reading. */
export function getTocList(contents?: ModuleContentFile[]): BookChapterEntry[] {
    let number = 1;

    return getToc(contents).flatMap(item => {
        const chapter = getChapter(item, '', number);
        number += chapter.hidden ? 0 : 1;

        return [
            chapter,
            ...(item.subitems ?? []).map((subitem, index) => getChapter(subitem, chapter.indexNumber, index + 1)),
        ];
    });
}

export function getContentsMap(contents: ModuleContentFile[] = []): BookContentsMap {
    const map: BookContentsMap = {};

    for (const file of contents) {
        const chapterId = file.type === 'file' && /\/(\d+)\//.exec(file.filepath)?.[1];
        if (!chapterId) {
            continue;
        }

        const chapter = (map[chapterId] ??= { paths: {} });
        const folder = `/${chapterId}/`;
        const fileurl = file.fileurl ?? '';

        if (file.filepath === folder && file.filename === 'index.html') {
            chapter.indexUrl = fileurl;
            chapter.tags = file.tags;
            continue;
        }

        // Sites leave folders inside of a chapter out of the path, but not out of the address.
        const path =
            file.filepath === folder
                ? CoreUrlUtils.removeUrlParams(CoreUrl.removeUrlAnchor(fileurl)).split(
                      `mod_book/chapter${folder}`,
                  )[1] || file.filename
                : file.filepath.replace(folder, '') + file.filename;
        chapter.paths[CoreTextUtils.decodeURIComponent(path)] = fileurl;
    }

    return map;
}

function getChapter(
    { href, title, level, hidden }: BookTocItem,
    parentNumber: string,
    number: number,
): BookChapterEntry {
    const isHidden = !!parseInt(String(hidden), 10);

    return {
        id: parseInt(href.replace('/index.html', ''), 10),
        title,
        level,
        indexNumber: `${parentNumber}${isHidden ? 'x' : number}.`,
        hidden: isHidden,
    };
}
