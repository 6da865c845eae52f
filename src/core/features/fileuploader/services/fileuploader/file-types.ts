import { CoreError } from '@core/classes/errors/error';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { Translate } from '@core/singletons/translate';

/** The accepted types of a form's files. */
export interface FiletypeList {
    /** For people to read. */
    info: { name?: string; extlist: string }[];
    mimetypes: string[];
}

export function isInvalidMimetype(mimetypes?: readonly string[], path?: string, mimetype?: string): string | undefined {
    if (!mimetypes) {
        return undefined;
    }
    if (!mimetype && !path) {
        throw new CoreError('No mimetype or path supplied.');
    }

    const extension = mimetype ? CoreMimetypeUtils.getExtension(mimetype) : CoreMimetypeUtils.getFileExtension(path!);
    // A list may hold only the main one of several types with the same extension.
    const type = mimetype && mimetypes.includes(mimetype) ? mimetype : CoreMimetypeUtils.getMimeType(extension);
    if (!type || mimetypes.includes(type)) {
        return undefined;
    }

    return Translate.instant('core.fileuploader.invalidfiletype', {
        $a: extension || Translate.instant('core.unknown'),
    });
}

export function prepareFiletypeList(setting = ''): FiletypeList | undefined {
    const text = setting.trim();
    if (!text || text === '*') {
        return undefined;
    }

    const lines = text
        .split(/[;,\s]+/)
        .filter(Boolean)
        .map(readEntry);

    return {
        info: lines.map(({ name, extlist }) => ({ name, extlist })),
        mimetypes: [...new Set(lines.flatMap(({ types }) => types))],
    };
}

/** An entry is a MIME type, an extension with its dot, or the name of a group. */
function readEntry(entry: string): { name?: string; extlist: string; types: string[] } {
    if (entry.includes('/')) {
        return {
            name: CoreMimetypeUtils.getMimetypeDescription(entry),
            extlist: withDots(CoreMimetypeUtils.getExtensions(entry)),
            types: [entry],
        };
    }

    const extensions = entry.startsWith('.') ? [] : CoreMimetypeUtils.getGroupMimeInfo(entry, 'extensions');
    if (extensions.length) {
        return {
            name: CoreMimetypeUtils.getTranslatedGroupName(entry),
            extlist: withDots(extensions),
            types: CoreMimetypeUtils.getGroupMimeInfo(entry, 'mimetypes').filter(Boolean),
        };
    }

    const extension = entry.startsWith('.') ? entry : `.${entry}`;
    const type = CoreMimetypeUtils.getMimeType(extension);

    return {
        name: type && CoreMimetypeUtils.getMimetypeDescription(type),
        extlist: extension,
        types: type ? [type] : [],
    };
}

function withDots(extensions: string[]): string {
    return extensions.map(extension => `.${extension}`).join(' ');
}
