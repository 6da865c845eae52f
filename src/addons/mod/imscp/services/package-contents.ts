import type { TocEntry } from '@core/features/course/components/table-of-contents/table-of-contents';
import type { ModuleContentFile } from '@core/features/course/services/types';
import { CoreTextUtils } from '@core/services/utils/text';
import { CorePath } from '@core/singletons/path';

// A package reaches the app as a list of files. The first entry tells its table of contents.

export interface ImscpTocItem {
    /** Path inside of the package. Headings have none. */
    href?: string;
    title: string;
    level: number | string;
    subitems?: ImscpTocItem[];
}

export const getToc = (contents: ModuleContentFile[] = []): ImscpTocItem[] =>
    contents.length ? CoreTextUtils.parseJSON<ImscpTocItem[]>(contents[0].content ?? '') : [];

/** The pages and headings in the order of reading, each known by its `href`. */
export const createItemList = (contents?: ModuleContentFile[]): TocEntry<string>[] => flatten(getToc(contents));

export interface PackageFile {
    fileurl?: string;

    /** Path inside of the package, fit for an address. */
    address: string;

    /** Such as "#part". */
    anchor: string;
}

/** Finds a page's file. Tables of contents name it as it is called, or as an address does: "my%20page.html#part". */
export function findPackageFile(contents: ModuleContentFile[] = [], href: string): PackageFile | undefined {
    const find = (target: string): ModuleContentFile | undefined =>
        contents.find(file => file.type === 'file' && getPath(file) === target.replace(/^\//, ''));
    const [path, end] = /^([^?#]*)(.*)$/s.exec(href)!.slice(1);
    const named = find(href);
    const file = named ?? find(path) ?? find(CoreTextUtils.decodeURIComponent(path));
    const addition = named ? '' : end;

    return (
        file && {
            fileurl: file.fileurl,
            address: getPath(file).split('/').map(encodeURIComponent).join('/') + addition,
            anchor: addition.replace(/^[^#]*/, ''),
        }
    );
}

function flatten(items: ImscpTocItem[]): TocEntry<string>[] {
    return items.flatMap(({ href, title, level, subitems = [] }) => [
        { id: href || undefined, title, level: Number(level) || 0 },
        ...flatten(subitems),
    ]);
}

function getPath({ filepath, filename }: ModuleContentFile): string {
    return CorePath.concatenatePaths(filepath, filename).replace(/^\//, '');
}
