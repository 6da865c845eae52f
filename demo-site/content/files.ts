import { readFileSync, statSync } from 'node:fs';
import { extname, join } from 'node:path';
import mimeTypes from 'mime-db/db.json';
import { defineTable } from '../kit/table';
import type { Site } from '../site';

/** A file that the site keeps. Its place is a file area: a context, a component and a name. */
export interface StoredFile {
    id: number;
    contextid: number;
    component: string;
    filearea: string;
    /** Missing in areas that have no items, such as an activity's description. */
    itemid?: number;
    /** Begins and ends with a slash. */
    filepath: string;
    filename: string;
    timemodified: number;
    userid?: number;
    author?: string;
    license?: string;
    /** The bytes, or the path of a file under `content/assets`. */
    content: Buffer | string | (() => Buffer);
}

type FileSource = (site: Site) => Omit<StoredFile, 'id'>[];

const sources: FileSource[] = [];

/** Adds files that the site starts with. */
export function defineFiles(source: FileSource): void {
    sources.push(source);
}

export const files = defineTable<StoredFile>('files', site =>
    sources.flatMap(source => source(site)).map((file, index) => ({ ...file, id: index + 1 })),
);

const ASSETS = join(import.meta.dirname, 'assets');

const TYPES_BY_EXTENSION = new Map([
    ...Object.entries(mimeTypes as Record<string, { extensions?: string[] }>).flatMap(([type, { extensions = [] }]) =>
        extensions.map((extension): [string, string] => [extension, type]),
    ),
    ['h5p', 'application/zip.h5p'],
]);

export function getMimeType(filename: string): string {
    return TYPES_BY_EXTENSION.get(extname(filename).slice(1).toLowerCase()) ?? 'application/octet-stream';
}

export function getFileSize(file: StoredFile): number {
    return typeof file.content === 'string' ? statSync(join(ASSETS, file.content)).size : readContent(file).length;
}

export function readContent({ content }: StoredFile): Buffer {
    if (typeof content === 'function') {
        return content();
    }

    return typeof content === 'string' ? readFileSync(join(ASSETS, content)) : content;
}

/**
 * The end of a file's address, behind the script that serves it. It changes with the content of an activity; only the text
 * of a page keeps its place.
 */
export function getFilePath(file: StoredFile): string {
    const isContent = /^mod_/.test(file.component) && file.filearea === 'content' && file.itemid !== undefined;
    const item = isContent ? file.timemodified : file.itemid;
    const area = [file.contextid, file.component, file.filearea, ...(item === undefined ? [] : [item])];

    return area.join('/') + (file.filepath + file.filename).split('/').map(encodeURIComponent).join('/');
}
