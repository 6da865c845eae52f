import { CoreFile } from '@core/services/file';
import { CoreFileHelper, type FileItem } from '@core/services/file-helper';
import { CoreTextUtils } from '@core/services/utils/text';

/** How much the site's time on the device may be wrong, in seconds. */
export const CLOCK_TOLERANCE = 600;

interface Text {
    html: string;

    /** When it was written, in seconds of the site. */
    time: number;

    /** People say the same of different pictures. Without it files don't count. */
    files?: readonly FileItem[];
}

/**
 * Finds a text that was sent to the site, for `isOnSite` of an outbox. The site may have added markup and other breaks. What
 * it had confirmed before is another one with the same words.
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
 * Reads what may be a text that was sent, from a list that the site gives page by page, the newest first: others may have
 * written a lot since.
 *
 * @param time When the text was written, in seconds of the site.
 * @param getTime By what the list is ordered, in seconds.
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

/** Whatever markup and breaks the site has added. */
export function hasSameWords(a: string, b: string): boolean {
    return getWords(a) === getWords(b);
}

/** Whether two versions of a text say the same and have the same pictures and links, whatever the markup around them. */
export function isSameContent(a: string, b: string): boolean {
    return getContentKey(a) === getContentKey(b);
}

/** What is the same for two such versions. */
export const getContentKey = (html: string): string => `${getWords(html)} ${getSources(html)}`;

/** By their names and sizes. */
export async function hasSameFiles(own: readonly FileItem[], onSite: readonly FileItem[] = []): Promise<boolean> {
    const describe = async (files: readonly FileItem[]): Promise<string> =>
        JSON.stringify(
            (
                await Promise.all(
                    files.map(async file => `${CoreFile.getFileName(file)}/${await CoreFileHelper.getFileSize(file)}`),
                )
            ).sort(),
        );

    return own.length === onSite.length && (await describe(own)) === (await describe(onSite));
}

/** File names: their addresses differ from one reading to the next. */
function getSources(html: string): string {
    return [...html.matchAll(/\s(?:src|href)="([^"?#]*)/g)].map(([, url]) => url.split('/').at(-1)).join();
}

function getWords(html: string): string {
    return CoreTextUtils.cleanTags(html, { singleLine: true }).replace(/\s+/g, '');
}
