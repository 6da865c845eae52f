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
    let found = false;

    const newText = text.replace(getDraftfilePattern(siteUrl), url => {
        found = true;
        const name = getPossibleNames(url).find(possibleName => fileUrls.get(possibleName));

        return name ? (replaceMap[url] = fileUrls.get(name)!) : url;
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

    const draftUrls = originalText.match(getDraftfilePattern(siteUrl)) ?? [];

    return files.reduce((text, { filename, ...file }) => {
        const fileUrl = getFileUrl(file);
        const draftUrl = filename && draftUrls.find(url => getPossibleNames(url).includes(filename));

        return draftUrl && fileUrl ? text.replaceAll(fileUrl, () => draftUrl) : text;
    }, treatedText);
}

function getDraftfilePattern(siteUrl: string): RegExp {
    const base = CorePath.concatenatePaths(siteUrl, 'draftfile.php');

    return new RegExp(`${escapeForRegex(base)}${URL_CHARACTER}+`, 'gi');
}

/** The file's name as it stands in the address, and decoded: sites encode more than browsers do, such as brackets. */
function getPossibleNames(url: string): string[] {
    const name = url.replace(/[?#&].*$/s, '').replace(/^.*\//s, '');

    return [name, decodeOrKeep(name, decodeURIComponent)];
}
