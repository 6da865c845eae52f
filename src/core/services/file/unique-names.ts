import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreTextUtils } from '@core/services/utils/text';

/** A file name that none of the used names (in lower case) equals: "photo.jpg", "photo(1).jpg"… */
export function calculateUniqueName(usedNames: Record<string, unknown>, name: string): string {
    if (!Object.hasOwn(usedNames, name.toLowerCase())) {
        return name;
    }

    const extension = CoreMimetypeUtils.getFileExtension(name);
    const baseName = CoreMimetypeUtils.removeExtension(name);

    for (let count = 1; ; count++) {
        const candidate = withExtension(`${baseName}(${count})`, extension);
        if (!Object.hasOwn(usedNames, candidate.toLowerCase())) {
            return candidate;
        }
    }
}

/** The name as it is stored: decoded, without unsafe characters, with its known extension or the default one. */
export function cleanFileName(fileName: string, defaultExtension?: string): string {
    const extension = CoreMimetypeUtils.getFileExtension(fileName) ?? defaultExtension;

    return withExtension(cleanText(CoreMimetypeUtils.removeExtension(fileName)), extension);
}

/** People give files names like "100 % done #2", and find them by these on the site. */
export function cleanText(name: string): string {
    return (
        CoreTextUtils.decodeURIComponent(name)
            // Browsers send these as "%22".
            .replaceAll('"', "'")
            .replace(/[\x00-\x1f\x7f\\/:*?<>|]/g, '')
    );
}

function withExtension(name: string, extension?: string): string {
    return extension ? `${name}.${extension}` : name;
}
