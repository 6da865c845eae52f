import { CorePath } from '@core/singletons/path';
import { getFileUrl } from '../../file/remote-file';
import type { RemoteFileInfo } from '../../file-helper';
import { escapeForRegex } from './html';
import { decodeOrKeep } from './plain';

/** Stands in stored texts for the address of the folder that holds the text's files. */
const PLACEHOLDER = '@@PLUGINFILE@@';

/** Within HTML, a URL ends before any other character. */
const URL_CHARACTER = `[^'"\\s<]`;

/** What `replaceDraftfileUrls` gives: the text, and each address replaced with the one that took its place. */
export interface DraftfileReplacement {
    text: string;
    replaceMap?: Record<string, string>;
}

export function getTextPluginfileUrl(files: readonly RemoteFileInfo[] | undefined): string | undefined {
    const url = files?.length && getFileUrl(files[0]);

    return url ? url.slice(0, Math.max(url.lastIndexOf('/'), url.lastIndexOf('%2F'), 0)) : undefined;
}

export function replacePluginfileUrls(text: string, files?: readonly RemoteFileInfo[]): string {
    const url = getTextPluginfileUrl(files);

    return text && url ? text.replaceAll(PLACEHOLDER, () => url) : text;
}

export function restorePluginfileUrls(text: string, files?: readonly RemoteFileInfo[]): string {
    const url = getTextPluginfileUrl(files);

    return url && typeof text === 'string' ? text.replaceAll(url, PLACEHOLDER) : text;
}

export function replaceDraftfileUrls(
    siteUrl: string,
    text: string,
    files?: readonly RemoteFileInfo[],
): DraftfileReplacement {
    if (!text || !files?.length) {
        return { text };
    }

    const fileUrls = new Map(files.map(file => [file.filename, getFileUrl(file)]));
    const replaceMap: Record<string, string> = {};
    const draftUrl = new RegExp(`${escapeForRegex(getDraftfileBase(siteUrl))}${URL_CHARACTER}+`, 'gi');
    let found = false;

    const newText = text.replace(draftUrl, url => {
        found = true;
        const name = url.slice(url.lastIndexOf('/') + 1).replace(/\?.*$/, '');
        const fileUrl = name && (fileUrls.get(name) ?? fileUrls.get(decodeOrKeep(name, decodeURIComponent)));

        return fileUrl ? (replaceMap[url] = fileUrl) : url;
    });

    return found ? { text: newText, replaceMap } : { text };
}

export function restoreDraftfileUrls(
    siteUrl: string,
    treatedText: string,
    originalText: string,
    files?: readonly RemoteFileInfo[],
): string {
    if (!treatedText || !files?.length) {
        return treatedText;
    }

    const base = escapeForRegex(getDraftfileBase(siteUrl));

    return files.reduce((text, file) => {
        const fileUrl = getFileUrl(file);
        if (!file.filename || !fileUrl) {
            return text;
        }

        const names = [file.filename, encodeURIComponent(file.filename)].map(escapeForRegex).join('|');
        // "a.png" must not find "a.png.txt".
        const draftUrl = new RegExp(
            `${base}(?:/[^/]+){4}/(?:${names})(?:[?#&]${URL_CHARACTER}*)?(?!${URL_CHARACTER})`,
            'i',
        ).exec(originalText)?.[0];

        return draftUrl ? text.replaceAll(fileUrl, () => draftUrl) : text;
    }, treatedText);
}

function getDraftfileBase(siteUrl: string): string {
    return CorePath.concatenatePaths(siteUrl, 'draftfile.php');
}
