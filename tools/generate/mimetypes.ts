import mimeDb from 'mime-db';
import type { GeneratedFiles } from '../generate';

interface ExtensionInfo {
    type: string;
    /** Only where the icon doesn't follow from the type. */
    icon?: string;
    groups?: string[];
    /** Names the text that describes files of this kind. */
    string?: string;
}

/** Makers whose formats people hand in and download. Those of hundreds of others would only make the app bigger. */
const KNOWN_MAKERS =
    /^application\/vnd\.(adobe|amazon|android|apple|geogebra|google|mozilla|ms-|oasis|openxml|rar|recordare|visio)/;

/** Extensions that mean the end of a site's name, or a word, far more often than a file. */
const NO_EXTENSIONS = ['ac', 'com', 'in', 'me', 'ms', 'org', 'tr'];

/** What the data lacks. */
const ADDED_TYPES: Record<string, string[]> = {
    'application/gzip': ['tgz'],
    'application/x-sqlite3': ['sqlite', 'db'],
    'application/x.scratch.sb3': ['sb3'],
    'application/zip.h5p': ['h5p'],
    'text/x-csharp': ['cs'],
    'text/x-go': ['go'],
    'text/x-kotlin': ['kt', 'kts'],
    'text/x-python': ['py'],
    'text/x-r': ['r'],
    'text/x-ruby': ['rb'],
};

/** The usual extension of types whose list begins with another one. */
const MAIN_EXTENSIONS: Record<string, string> = {
    'audio/aac': 'aac',
    'audio/mpeg': 'mp3',
    'video/mpeg': 'mpg',
    'video/quicktime': 'mov',
};

/** Kinds of files that their type doesn't tell. Their name is their icon, their text and, but for PDF, their
 * group. */
const KINDS: Record<string, string> = {
    pdf: 'pdf',
    document: 'doc docm docx dot dotm dotx epub mobi odt ott pages rtf',
    spreadsheet: 'csv numbers ods ots xls xlsb xlsm xlsx xlt xltx',
    presentation: 'key odp otp pot potx pps ppsx ppt pptm pptx',
    archive: '7z bz2 gz rar tar tgz xz zip',
    html: 'htm html xhtml',
    code: 'c cc cpp cs css go h java js json kt kts mjs php py r rb sh sql xml yaml yml',
};

/** What Chromium and iOS show without help. */
const ON_THE_WEB: Record<string, string> = {
    image: 'avif gif jpe jpeg jpg png svg webp',
    audio: 'aac flac m4a mp3 oga ogg opus wav weba',
    video: 'm4v mov mp4 ogv webm',
};

/** Types of extensions, and extensions of types with the main one first. */
export default function generateMimetypes(): GeneratedFiles {
    const types = getTypes();
    const extensions: Record<string, ExtensionInfo> = {};

    for (const [type, ofType] of Object.entries(types)) {
        for (const extension of ofType) {
            if (getRank(type, extension) > getRank(extensions[extension]?.type, extension)) {
                extensions[extension] = describe(extension, type);
            }
        }
    }

    return {
        'assets/exttomime.json': toJson(extensions),
        'assets/mimetoext.json': toJson(types),
        // Texts take the browser no time until somebody needs the tables. The app's first page doesn't.
        'mimetypes.json': JSON.stringify({
            extensions: toJson(extensions),
            otherTypes: toJson(getOtherTypes(types, extensions)),
        }),
    };
}

/** The types whose extensions don't follow from the other table. The app's own script holds no more than these. */
function getOtherTypes(
    types: Record<string, string[]>,
    extensions: Record<string, ExtensionInfo>,
): Record<string, string[]> {
    const names = Object.keys(extensions).sort();

    return Object.fromEntries(
        Object.entries(types).filter(
            ([type, ofType]) => String(ofType) !== String(names.filter(name => extensions[name].type === type)),
        ),
    );
}

function getTypes(): Record<string, string[]> {
    const types: Record<string, string[]> = {};

    for (const type of new Set([...Object.keys(mimeDb), ...Object.keys(ADDED_TYPES)])) {
        if (/^application\/vnd\./.test(type) && !KNOWN_MAKERS.test(type)) {
            continue;
        }

        const main = MAIN_EXTENSIONS[type];
        const extensions = [main, ...(mimeDb[type]?.extensions ?? []), ...(ADDED_TYPES[type] ?? [])].filter(
            (extension, index) => extension && !NO_EXTENSIONS.includes(extension) && (!index || extension !== main),
        );

        if (extensions.length) {
            types[type] = extensions;
        }
    }

    return types;
}

/** Several types claim some extensions: the registered one is best, and the one that says what the file is. */
function getRank(type: string | undefined, extension: string): number {
    if (!type) {
        return -1;
    }

    return (
        (mimeDb[type]?.source === 'iana' ? 1 : 0) +
        (type.startsWith('application/') ? 0 : 2) +
        (type.startsWith('video/') && extension.startsWith('3gp') ? 1 : 0) +
        (type === 'audio/wav' ? 1 : 0)
    );
}

function describe(extension: string, type: string): ExtensionInfo {
    const kind = Object.keys(KINDS).find(name => KINDS[name].split(' ').includes(extension));
    if (kind) {
        return { type, icon: kind, groups: [kind === 'pdf' ? 'document' : kind], string: kind };
    }

    const [family] = type.split('/');
    if (family in ON_THE_WEB) {
        const isOnTheWeb = ON_THE_WEB[family].split(' ').includes(extension);

        return { type, groups: isOnTheWeb ? [family, `web_${family}`] : [family], string: family };
    }

    return family === 'text' ? { type, groups: ['document'], string: 'text' } : { type };
}

function toJson(table: Record<string, unknown>): string {
    return JSON.stringify(Object.fromEntries(Object.entries(table).sort(([a], [b]) => (a < b ? -1 : 1))));
}
