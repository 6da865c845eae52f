import { Md5 } from 'ts-md5';
import { CorePluginFileDelegate } from '@core/services/plugin-file-delegate';
import { CoreFileHelper, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUrlUtils } from '@core/services/utils/url';
import { withoutAccessKey } from '@core/services/utils/url/file-scripts';
import { CoreUrl } from '@core/singletons/url';

const PLUGIN_FILE = '/pluginfile.php';
const HASH = /_[0-9a-f]{32}/g;

/** Devices take names of 255 bytes, and the digest and the extension need some. A letter can have four. */
const MAX_NAME_SIZE = 210;

/** The name under which the pool keeps a file: the same for every form and revision of its address. */
export function getFileIdByUrl(fileUrl: string): string {
    // Names can hold a "#" of their own, which is encoded until here.
    let url = CoreUrl.removeUrlAnchor(CoreTextUtils.decodeHTML(fileUrl));
    url = removeRevisionFromUrl(withoutAccessKey(url));
    url = CoreTextUtils.decodeHTML(CoreTextUtils.decodeURIComponent(url));
    url = removeDownloadAttributes(url);

    return addHashToFilename(url, shortenName(guessFilenameFromUrl(url)));
}

function shortenName(name: string): string {
    const bytes = new TextEncoder().encode(name);

    // A letter that was cut in two becomes a mark.
    return bytes.length > MAX_NAME_SIZE
        ? new TextDecoder().decode(bytes.subarray(0, MAX_NAME_SIZE)).replace(/\ufffd$/, '')
        : name;
}

/** Leaves out the parameters that don't change which file a web-service address names. */
export function removeDownloadAttributes(url: string): string {
    if (!url.includes(`/webservice/pluginfile`)) {
        return url;
    }

    return url
        .replace(/[?&]token=([a-z0-9]*)/i, '')
        .replace(/[?&]forcedownload=[0-1]/i, '')
        .replace(/[?&]preview=[a-z0-9]+/i, '')
        .replace(/[?&]offline=[0-1]/gi, '');
}

export function guessFilenameFromUrl(fileUrl: string): string {
    let filename: string;

    if (fileUrl.includes('/webservice/pluginfile')) {
        const { file } = CoreUrlUtils.extractUrlParams(fileUrl);
        filename = file ? file.substring(file.lastIndexOf('/') + 1) : CoreUrlUtils.getLastFileWithoutParams(fileUrl);
    } else if (CoreUrlUtils.isGravatarUrl(fileUrl)) {
        filename = `gravatar_${CoreUrlUtils.getLastFileWithoutParams(fileUrl)}`;
    } else if (CoreUrlUtils.isThemeImageUrl(fileUrl)) {
        const theme = /\/core\/([^/]*)\//.exec(fileUrl)?.[1] ?? '';
        filename = `default_${theme}_${CoreUrlUtils.getLastFileWithoutParams(fileUrl)}`;
    } else {
        filename = CoreUrlUtils.getLastFileWithoutParams(fileUrl);
    }

    const parts = filename.split('#').map(part => CoreMimetypeUtils.removeExtension(part));

    return CoreTextUtils.removeSpecialCharactersForFiles(parts.join('_'));
}

/** A name that already ends in the right digest stays: such a file was downloaded and then uploaded again. */
export function addHashToFilename(url: string, filename: string): string {
    const lastHash = filename.match(HASH)?.pop();
    if (lastHash && lastHash === `_${hashUrl(url.replace(lastHash, ''))}`) {
        return filename;
    }

    return `${filename}_${hashUrl(url)}`;
}

/** The digest that names stored files: taken over the low byte of each character. */
export function hashUrl(url: string): string {
    return Md5.hashAsciiStr(`url:${url}`);
}

/** The parts of a site file's address: context id, component, file area, and the rest of its path. */
export function getPluginFileArgs(url: string): string[] | undefined {
    if (!CoreUrlUtils.isPluginFileUrl(url)) {
        return undefined;
    }

    const address = CoreUrlUtils.withFileInPath(url);
    const args = address.substring(address.indexOf(PLUGIN_FILE) + PLUGIN_FILE.length + 1).split('/');

    return args.length >= 3 ? args : undefined;
}

/** 0 when the address carries no revision. */
export function getRevisionFromUrl(fileUrl: string): number {
    const url = CoreUrlUtils.withFileInPath(withoutAccessKey(fileUrl));
    const args = getPluginFileArgs(url);
    const pattern = args && CorePluginFileDelegate.getComponentRevisionRegExp(args);
    const revision = pattern && pattern.exec(url)?.[1];

    return revision ? parseInt(revision, 10) : 0;
}

export function getRevisionFromFileList(files: RemoteFileInfo[]): number {
    const urls = files.map(file => CoreFileHelper.getFileUrl(file)).filter(url => !!url);

    return Math.max(0, ...urls.map(getRevisionFromUrl));
}

export function removeRevisionFromUrl(fileUrl: string): string {
    const url = CoreUrlUtils.withFileInPath(fileUrl);
    const args = getPluginFileArgs(url);

    return args ? CorePluginFileDelegate.removeRevisionFromUrl(url, args) : url;
}

/** The form in which component ids are stored and compared. */
export function fixComponentId(componentId?: string | number | null): string | number {
    if (componentId === undefined || componentId === null) {
        return -1;
    }
    if (typeof componentId === 'number') {
        return componentId;
    }

    const id = parseInt(componentId, 10);

    return isNaN(id) ? componentId : id;
}
