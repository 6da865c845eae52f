import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSite } from '@core/classes/site/site';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile, CoreFileProvider } from '@core/services/file';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import type { FilepoolOnProgress } from '@core/services/filepool/downloads';
import { CoreSites } from '@core/services/sites';
import { isDiskFull } from '@core/services/utils/dom/errors';
import { CoreUrlUtils } from '@core/services/utils/url';
import { getSiteFilePath } from '@core/services/utils/url/file-scripts';
import { H5P_CHECKED_PACKAGES, H5P_HIDDEN_PARTS, H5P_PLAYER_PATH } from '@core/site-protocol/h5p';
import { CorePath } from '@core/singletons/path';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { CoreQueueRunner } from '@core/utils/queue-runner';
import { parseWebAddress } from '@core/utils/web-address';
import { CoreH5PCore } from '../classes/core';
import { CoreH5PFileStorage } from '../classes/file-storage';
import { CoreH5PFramework } from '../classes/framework';
import { CoreH5PStorage } from '../classes/storage';
import type { H5PDisplayOptions } from '../classes/types';
import { CoreH5PValidator } from '../classes/validator';

/** The address of a content's page on the device, and of the folder with all that it uses. */
export interface H5PLocalPage {
    src: string;
    folder: string;
}

interface TrustedFileAnswer {
    files: RemoteFileInfo[];
    warnings: { warningcode: string; message: string }[];
}

/** Plays H5P contents: by the site, or from packages that were downloaded. */
@Injectable({ providedIn: 'root' })
export class CoreH5PProvider {
    private readonly queueRunner = new CoreQueueRunner(1);

    /** Contents whose packages could not be unpacked since the app began, by account and folder. */
    private readonly broken = new Set<string>();
    private readonly h5pFramework = new CoreH5PFramework();
    private readonly h5pFS = new CoreH5PFileStorage();
    private readonly h5pValidator = new CoreH5PValidator(this.h5pFramework);
    private readonly h5pStorage = new CoreH5PStorage(this.h5pFramework, this.h5pFS);
    private readonly h5pCore = new CoreH5PCore(this.h5pFramework, this.h5pFS);

    // What the site allows.

    /** Whether packages may be kept on the device. */
    canDownloadInSite(site: CoreSite): boolean {
        return site.canDownloadFiles() && !site.isOfflineDisabled() && !site.isFeatureDisabled('NoDelegate_H5POffline');
    }

    canGetTrustedH5PFileInSite(site: CoreSite): boolean {
        return site.wsAvailable('core_h5p_get_trusted_h5p_file');
    }

    /** Whether the address is that of a copy that the account's site has checked. Libraries of other packages must not be installed. */
    isCheckedPackage(url: string, site: CoreSite): boolean {
        const [, component, area] = getSiteFilePath(url, site.getURL()) ?? [];

        return (
            component === H5P_CHECKED_PACKAGES.COMPONENT &&
            area === H5P_CHECKED_PACKAGES.AREA &&
            parseWebAddress(url)?.origin === parseWebAddress(site.getURL())?.origin
        );
    }

    /**
     * The copy of a package that the site has checked. Only such copies are played.
     *
     * @param displayOptions What stands around the content. Some sites make a copy for each choice.
     */
    async getTrustedH5PFile(
        url: string,
        displayOptions?: H5PDisplayOptions,
        ignoreCache = false,
        siteId?: string,
    ): Promise<RemoteFileInfo> {
        const site = await CoreSites.getSite(siteId);
        if (this.isCheckedPackage(url, site)) {
            return { fileurl: url };
        }

        const answer = await site.read<TrustedFileAnswer>(
            'core_h5p_get_trusted_h5p_file',
            {
                url: treatH5PUrl(url, site.getURL()),
                frame: Number(!!displayOptions?.frame),
                export: 0,
                embed: 0,
                copyright: Number(!!displayOptions?.copyright),
            },
            {
                cacheKey: `CoreH5P:trustedH5PFile:${url}`,
                // Without a connection, the copy for any other choice does as well.
                getCacheUsingCacheKey: true,
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                ...(ignoreCache && { getFromCache: false, emergencyCache: false }),
            },
        );
        const [warning] = answer.warnings;
        if (warning) {
            throw new CoreWSError(warning);
        }
        if (!answer.files.length) {
            throw new CoreError(Translate.instant('core.filenotfound'));
        }

        return answer.files[0];
    }

    // Packages.

    /** Unpacks a package that was downloaded, and makes its page. One at a time: they share libraries. */
    saveH5P(fileUrl: string, file: FileEntry, siteId: string, onProgress?: FilepoolOnProgress): Promise<void> {
        onProgress?.({ message: 'core.unzipping' });

        return this.queueRunner.run(`${siteId}:saveH5P:${fileUrl}`, () =>
            this.performSave(fileUrl, file, siteId, onProgress),
        );
    }

    /** Whether another download would be in vain: the site has to play the package. */
    async isBroken(fileUrl: string, siteId: string): Promise<boolean> {
        const path = await CoreFilepool.getFilePathByUrl(siteId, fileUrl);

        return this.broken.has(`${siteId}/${this.h5pFS.getContentFolderName(path)}`);
    }

    async deleteContent(filePath: string, siteId: string): Promise<void> {
        const folderName = this.h5pFS.getContentFolderName(filePath);

        await this.h5pFramework.deleteContentData(folderName, siteId);
        await this.h5pFS.deleteContentFolder(folderName, siteId);
    }

    /** The page of a package that is on the device. It goes when one of its libraries is replaced, and is made again here. */
    async getLocalPage(fileUrl: string, siteId: string): Promise<H5PLocalPage> {
        const path = await CoreFilepool.getFilePathByUrl(siteId, fileUrl);
        const indexPath = this.h5pFS.getContentIndexPath(this.h5pFS.getContentFolderName(path), siteId);
        let page = await ignoreErrors(CoreFile.getFile(indexPath));

        if (!page) {
            await this.saveH5P(fileUrl, await CoreFile.getFile(path), siteId);
            page = await CoreFile.getFile(indexPath);
        }

        const src = page.toURL();

        // It lies two folders below.
        return { src, folder: src.split('/').slice(0, -3).join('/') };
    }

    // The site's own player.

    calculateOnlinePlayerUrl(
        siteUrl: string,
        fileUrl: string,
        displayOptions?: H5PDisplayOptions,
        component?: string,
    ): string {
        return CoreUrlUtils.addParamsToUrl(CorePath.concatenatePaths(siteUrl, H5P_PLAYER_PATH), {
            ...(displayOptions && {
                frame: Number(displayOptions.frame),
                export: 0,
                embed: 0,
                copyright: Number(displayOptions.copyright),
            }),
            url: encodeURIComponent(treatH5PUrl(fileUrl, siteUrl)),
            component: component || undefined,
        });
    }

    // What stands around a content.

    /** @param hidden The site's number: a bit for each part that is hidden. */
    decodeDisplayOptions(hidden: number): H5PDisplayOptions {
        return createDisplayOptions(!(hidden & H5P_HIDDEN_PARTS.COPYRIGHT));
    }

    /** @param params Of an address of the site's player. */
    getDisplayOptionsFromUrlParams(params: Record<string, string>): H5PDisplayOptions {
        return createDisplayOptions(['1', 'true'].includes(params.copyright));
    }

    private async performSave(
        fileUrl: string,
        file: FileEntry,
        siteId: string,
        onProgress?: FilepoolOnProgress,
    ): Promise<void> {
        const folderName = this.h5pFS.getContentFolderName(file.name);
        const packagePath = `${CoreFileProvider.TMPFOLDER}/h5p/${folderName}`;

        try {
            await CoreFile.unzipFile(file.toURL(), packagePath, onProgress);
            onProgress?.({ message: 'core.storingfiles' });

            const data = await this.h5pValidator.processH5PFiles(packagePath, siteId);
            const contentId = await this.h5pStorage.savePackage(data, packagePath, folderName, fileUrl, siteId);
            await this.h5pCore.createContentIndex(contentId, siteId);
        } catch (error) {
            // People can make room, and try again.
            if (!isDiskFull(error)) {
                this.broken.add(`${siteId}/${folderName}`);
            }

            throw error;
        } finally {
            await ignoreErrors(CoreFile.removeDir(packagePath));
        }
    }
}

export const CoreH5P = makeSingleton(CoreH5PProvider);

/** Without anything to say about rights there is no need for a frame. */
const createDisplayOptions = (copyright: boolean): H5PDisplayOptions => ({
    frame: copyright,
    export: false,
    embed: false,
    copyright,
    icon: true,
});

/** The address as browsers know it, without a token. */
function treatH5PUrl(url: string, siteUrl: string): string {
    const isOfApp = url.startsWith(CorePath.concatenatePaths(siteUrl, '/webservice/pluginfile.php'));

    return CoreUrlUtils.removeUrlParams(isOfApp ? url.replace('/webservice/pluginfile', '/pluginfile') : url);
}
