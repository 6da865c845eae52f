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

/** The page that plays a content: `PlayedContent` beside it knows the rest, which may be another each time. */
export function renderContentPage(
    content: H5PPageContent,
    dependencies: { library: H5PLoadedLibrary; hasStyles: boolean }[],
): string {
    const styles = dependencies
        .filter(({ hasStyles }) => hasStyles)
        .flatMap(({ library }) => library.preloadedCss.map(path => getAddress(library, path)));
    const scripts = dependencies.flatMap(({ library }) => library.preloadedJs.map(path => getAddress(library, path)));
    const language = escape(content.metadata.defaultLanguage ?? 'en');

    return `<!doctype html>
<html class="h5p-iframe" lang="${language}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escape(content.metadata.title ?? '')}</title>
${[`${PLAYER}/styles/h5p.css`, ...styles].map(url => `<link rel="stylesheet" href="${escape(url)}">`).join('\n')}
<script>parent.playedContent.prepare(window, ${JSON.stringify(content).replaceAll('<', '\\u003c')});</script>
${[`${PLAYER}/frame.bundle.js`, ...scripts].map(url => `<script src="${escape(url)}"></script>`).join('\n')}
<script>parent.playedContent.watch(window);</script>
</head>
<body><div class="h5p-content" data-content-id="${content.id}"></div></body>
</html>`;
}

function getAddress(library: H5PLoadedLibrary, path: string): string {
    return /^https?:\/\//i.test(path)
        ? path
        : ['../..', LIBRARIES_FOLDER, libraryToFolderName(library), ...path.split('/').map(encodeURIComponent)].join(
              '/',
          );
}

const escape = (text: unknown): string => CoreTextUtils.escapeHTML(text, false);
