/*
 * Turns a stored content into the HTML page that plays it. The content and its main library come
 * from the framework's rows, and its metadata and parameters go through one validator, which also
 * holds the dependencies met on the way. Addons can still join that set, so it is saved only after
 * the last of them, and the page is rendered from the saved rows.
 */
import { CoreFile } from '@core/services/file';
import { CoreTextUtils } from '@core/services/utils/text';
import { renderContentPage } from './content-page';
import { CoreH5PContentValidator, isRecord } from './content-validator';
import type { CoreH5PFileStorage } from './file-storage';
import type { CoreH5PFramework } from './framework';
import { libraryToString } from './library-names';
import type { H5PAddTo } from './types';

/** Makes a page of what is stored of a content. */
export class CoreH5PCore {
    constructor(
        private readonly framework: CoreH5PFramework,
        private readonly files: CoreH5PFileStorage,
    ) {}

    async createContentIndex(contentId: number, siteId: string): Promise<void> {
        const { content, library } = await this.framework.getContentData(contentId, siteId);
        const validator = new CoreH5PContentValidator(this.framework, siteId);
        const packageData = CoreTextUtils.parseJSON<Record<string, unknown>>(content.metadata, {});
        const metadata = await validator.validateMetadata(packageData);
        // Parameters that are no JSON throw here, before the usage rows or the page are touched.
        const cleaned = await validator.validateLibrary(
            { library: libraryToString(library), params: JSON.parse(content.jsoncontent) as unknown },
            {},
        );
        const params = cleaned?.params ?? {};

        for (const addon of await this.framework.loadAddons(siteId)) {
            // The key has a type and a name but no version: a content that already preloads some
            // version of the addon doesn't get it again.
            if (!(`preloaded-${addon.machineName}` in validator.dependencies) && isWanted(addon.addTo, params)) {
                await validator.addon(addon);
            }
        }
        // Has to come before the rendering, as loadContentDependencies reads these very rows.
        await this.framework.saveLibraryUsage(contentId, validator.dependencies, siteId);

        const page = await renderContentPage(
            {
                id: contentId,
                folder: content.foldername,
                library: libraryToString(library),
                jsonContent: JSON.stringify(params),
                metadata,
                fullScreen: library.fullscreen,
            },
            await this.framework.loadContentDependencies(contentId, siteId),
            (used, path) => this.files.readLibraryFile(used, path, siteId),
        );
        await CoreFile.writeFile(this.files.getContentIndexPath(content.foldername, siteId), page);
    }
}

function isWanted(addTo: H5PAddTo | undefined, params: unknown): boolean {
    return !!addTo?.content?.types?.some(({ text }) => {
        // As the site writes it: "/\$\$/i".
        const [, pattern, flags] = /^\/(.+)\/([a-z]*)$/s.exec(text?.regex ?? '') ?? [];

        // "/\$\$/gi" keeps only the "i". With "g" or "y" the expression would remember where its
        // last match ended, and miss matches in the next text it tests.
        return !!pattern && textAddonMatches(params, new RegExp(pattern, flags.replace(/[^imsu]/g, '')));
    });
}

/** Whether the pattern occurs in any text of the parameters. */
export function textAddonMatches(params: unknown, pattern: RegExp): boolean {
    if (typeof params === 'string') {
        return pattern.test(params);
    }

    // Looks at values, not at keys. Numbers, booleans and null end the search with false.
    return (
        (Array.isArray(params) || isRecord(params)) &&
        Object.values(params).some(value => textAddonMatches(value, pattern))
    );
}
