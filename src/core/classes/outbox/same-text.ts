import type { OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import { CoreFile } from '@core/services/file';
import { CoreFileHelper, type FileItem, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreTextUtils } from '@core/services/utils/text';

/** How far the app's estimate of the site's time may be off, in seconds. */
export const CLOCK_TOLERANCE = 600;

interface Text {
    html: string;

    /** When the text was written, in seconds on the site's clock. */
    time: number;

    /** Distinguishes equal texts with different attachments. If absent, files aren't compared. */
    files?: readonly FileItem[];
}

/**
 * Finds the site's id of a text that was sent, for an outbox's `isOnSite`. Ignores markup and line breaks, which the
 * site may have changed. Records up to `lastId` are skipped: they are earlier texts, even if the words are the same.
 */
export async function findSent(
    onSite: (Text & { id: number })[],
    { files, html, time }: Text,
    lastId: number,
): Promise<number | undefined> {
    const same = onSite
        .filter(text => text.id > lastId && text.time >= time - CLOCK_TOLERANCE && hasSameWords(text.html, html))
        .sort((a, b) => a.id - b.id);

    for (const text of same) {
        if (!files || !text.files || (await hasSameFiles(files, text.files))) {
            return text.id;
        }
    }

    return undefined;
}

/**
 * Reads a paged list, newest first, back to the time at which a text was written. The text may not be on the first
 * page, because other users may have written a lot since.
 *
 * @param time When the text was written, in seconds on the site's clock.
 * @param getTime Returns the time by which the list is ordered, in seconds.
 */
export async function readBackTo<Item extends { id: number }>(
    time: number,
    readPage: (page: number) => Promise<Item[]>,
    getTime: (item: Item) => number,
): Promise<Item[]> {
    const found = new Map<number, Item>();

    for (let page = 0; ; page++) {
        const items = await readPage(page);
        const isEnd = items.every(item => found.has(item.id) || getTime(item) < time - CLOCK_TOLERANCE);

        items.forEach(item => found.set(item.id, item));
        if (isEnd) {
            return [...found.values()];
        }
    }
}

/** Whether two texts are equal apart from markup and white space. */
export function hasSameWords(a: string, b: string): boolean {
    return getWords(a) === getWords(b);
}

/** Whether two versions of a text say the same and have the same pictures and links, whatever the markup around them. */
export function isSameContent(a: string, b: string): boolean {
    return getContentKey(a) === getContentKey(b);
}

/** A key that is equal for two texts exactly if `isSameContent` holds for them. */
export const getContentKey = (html: string): string => `${getWords(html)} ${getSources(html)}`;

/** Compares two lists of files by names and sizes. */
export async function hasSameFiles(own: readonly FileItem[], onSite: readonly FileItem[] = []): Promise<boolean> {
    return own.length === onSite.length && (await getFilesKey(own)) === (await getFilesKey(onSite));
}

/** A key that is equal for two lists of files exactly if `hasSameFiles` holds for them. */
export async function getFilesKey(files: readonly FileItem[]): Promise<string> {
    const descriptions = await Promise.all(
        files.map(async file => `${CoreFile.getFileName(file)}/${await CoreFileHelper.getFileSize(file)}`),
    );

    return JSON.stringify(descriptions.sort());
}

/**
 * Whether the site has the files that a row was sent with. The device has deleted its own files since and knows only their
 * number. One of them may have taken the place of a file with the same name.
 *
 * @param time When the site's record was last changed before the row was sent, in seconds.
 */
export function hasSentFiles(
    onSite: readonly RemoteFileInfo[],
    { offline, online }: OfflineFilesSummary,
    time: number,
): boolean {
    const sent = onSite.filter(
        ({ filename, filesize }) =>
            !online.some(file => file.filename === filename && (file.filesize ?? filesize) === filesize),
    );

    return (
        onSite.length === online.length + offline &&
        sent.length === offline &&
        sent.every(({ timemodified }) => Number(timemodified) > time)
    );
}

/** The file names of a text's pictures and links. Full URLs can differ from one response to the next. */
function getSources(html: string): string {
    return [...html.matchAll(/\s(?:src|href)="([^"?#]*)/g)].map(([, url]) => url.split('/').at(-1)).join();
}

function getWords(html: string): string {
    return CoreTextUtils.cleanTags(html, { singleLine: true }).replace(/\s+/g, '');
}
