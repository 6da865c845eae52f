import { CoreTextUtils } from '@core/services/utils/text';
import { LIBRARIES_FOLDER } from './file-storage';
import { libraryToFolderName } from './library-names';
import type { H5PLoadedLibrary } from './types';

/** Where the app ships the scripts that play all contents, as pages in frames know it. */
const PLAYER = '/lib/h5p';

/** What a page tells of its content. */
export interface H5PPageContent {
    id: number;

    /** That of the content's files. */
    folder: string;
    library: string;

    /** The parameters for the main library, in JSON. */
    jsonContent: string;
    metadata: Record<string, unknown>;
    fullScreen: number;
}

/** Reads a text of a library. Resolves with nothing when it is missing. */
export type ReadLibraryFile = (library: H5PLoadedLibrary, path: string) => Promise<string | undefined>;

/** The page that plays a content: `PlayedContent` beside it knows the rest, which may be another each time. */
export async function renderContentPage(
    content: H5PPageContent,
    dependencies: { library: H5PLoadedLibrary; hasStyles: boolean }[],
    read: ReadLibraryFile,
): Promise<string> {
    const [styles, scripts] = await Promise.all([
        Promise.all(
            dependencies
                .filter(({ hasStyles }) => hasStyles)
                .flatMap(({ library }) => library.preloadedCss.map(path => renderStyle(library, path, read))),
        ),
        Promise.all(
            dependencies.flatMap(({ library }) => library.preloadedJs.map(path => renderScript(library, path, read))),
        ),
    ]);
    const language = escape(content.metadata.defaultLanguage ?? 'en');

    return `<!doctype html>
<html class="h5p-iframe" lang="${language}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escape(content.metadata.title ?? '')}</title>
<link rel="stylesheet" href="${PLAYER}/styles/h5p.css">
${styles.join('\n')}
<script>parent.playedContent.prepare(window, ${JSON.stringify(content).replaceAll('<', '\\u003c')});</script>
<script src="${PLAYER}/frame.bundle.js"></script>
${scripts.join('\n')}
<script>parent.playedContent.watch(window);</script>
</head>
<body><div class="h5p-content" data-content-id="${content.id}"></div></body>
</html>`;
}

// The texts of libraries stand in the page itself: each of dozens of files would take longer to ask for than to read.

async function renderScript(library: H5PLoadedLibrary, path: string, read: ReadLibraryFile): Promise<string> {
    if (isOnline(path)) {
        return `<script src="${escape(path)}"></script>`;
    }

    // What would end the element is the same to a script when it is written like this.
    return `<script>${(await read(library, path))?.replace(/<(?=!--|\/script)/gi, '\\x3C') ?? ''}</script>`;
}

async function renderStyle(library: H5PLoadedLibrary, path: string, read: ReadLibraryFile): Promise<string> {
    const address = isOnline(path) ? path : getAddress(library, path);
    const text = isOnline(path) ? undefined : await read(library, path);

    return text === undefined || /@import|<\/style/i.test(text)
        ? `<link rel="stylesheet" href="${escape(address)}">`
        : `<style>${changeAddresses(text, address.slice(0, address.lastIndexOf('/') + 1))}</style>`;
}

/** They begin at the style sheet. */
const changeAddresses = (styles: string, folder: string): string =>
    styles.replace(/url\(\s*(["']?)([^"')]+)\1\s*\)/gi, (whole, _quote, url: string) =>
        /^([a-z][a-z\d+.-]*:|\/|#)/i.test(url) ? whole : `url("${folder}${url.trim()}")`,
    );

const isOnline = (path: string): boolean => /^https?:\/\//i.test(path);

const getAddress = (library: H5PLoadedLibrary, path: string): string =>
    ['../..', LIBRARIES_FOLDER, libraryToFolderName(library), ...path.split('/').map(encodeURIComponent)].join('/');

const escape = (text: unknown): string => CoreTextUtils.escapeHTML(text, false);
