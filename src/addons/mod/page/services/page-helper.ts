/*
 * Turns the file list of a page into HTML that can be shown. getPageHtml finds the main file, maps
 * the other files from their relative paths to their addresses, reads the main file's text and has
 * the addresses in it replaced. isMainPage decides both which file is the text and which are left
 * out of the map.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreFile } from '@core/services/file';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreWS } from '@core/services/ws';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModPageProvider } from './page';

const INDEX_PATH = '/mod_page/content/index.html';

/** Puts a page together: its text is one of its files, and names the others by their place beside it. */
@Injectable({ providedIn: 'root' })
export class AddonModPageHelperProvider {
    async getPageHtml(contents: RemoteFileInfo[], moduleId: number): Promise<string> {
        // Should several files qualify, the last one wins.
        const index = contents.findLast(file => this.isMainPage(file));
        if (!index?.fileurl) {
            throw new CoreError('Could not locate the index page');
        }

        // The keys are decoded. If two files end up with the same path, the later one replaces the
        // earlier.
        const paths = Object.fromEntries(
            contents
                .filter(file => !this.isMainPage(file))
                .map(file => [CoreTextUtils.decodeURIComponent(getRelativePath(file)), file.fileurl ?? '']),
        );
        const site = CoreSites.getRequiredCurrentSite();
        // With storage at hand the file pool gives the address, otherwise the site does.
        const url = CoreFile.isAvailable()
            ? await CoreFilepool.downloadUrl(
                  site.getId(),
                  index.fileurl,
                  false,
                  AddonModPageProvider.COMPONENT,
                  moduleId,
              )
            : await site.checkAndFixPluginfileURL(index.fileurl);

        return CoreDomUtils.restoreSourcesInHtml(await CoreWS.getText(url), paths);
    }

    isMainPage({ filename, fileurl = '' }: RemoteFileInfo): boolean {
        return (
            filename === 'index.html' &&
            (fileurl.indexOf(INDEX_PATH) > 0 || fileurl.indexOf(encodeURIComponent(INDEX_PATH)) > 0)
        );
    }
}

export const AddonModPageHelper = makeSingleton(AddonModPageHelperProvider);

function getRelativePath({ filepath = '/', filename = '' }: RemoteFileInfo): string {
    // The path '/old pictures/' with 'a b.jpg' gives 'old pictures/a b.jpg', without the leading
    // slash, as the text would name it. At the root only the filename is left.
    return filepath === '/' ? filename : filepath.substring(1) + filename;
}
