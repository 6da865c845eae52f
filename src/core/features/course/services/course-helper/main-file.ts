import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import type { CoreSite } from '@core/classes/site/site';
import { CoreConstants } from '@core/constants';
import { CoreFile } from '@core/services/file';
import { CoreFileHelper, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreUtils } from '@core/services/utils/utils';
import type { OpenFileOptions } from '@core/services/utils/utils/files';
import { withoutForcedDownload } from '@core/services/utils/url/file-scripts';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourseModulePrefetchDelegate } from '../module-prefetch-delegate';
import type { CourseModuleRecord } from '../types';

export interface MainFileLocation {
    /** What to open: a local address or the site's. */
    path: string;

    /** The site's address, ready to be opened. */
    fixedUrl: string;

    /** How far the module's download is; missing where files can't be kept. */
    status?: string;
}

/** A module with a file to open, and how the device keeps it. */
export interface ModuleWithFile {
    module: CourseModuleRecord;
    courseId: number;
    component: string;
    componentId?: string | number;

    /** The first one is opened. */
    files?: RemoteFileInfo[];
    siteId: string;
    options?: OpenFileOptions;
}

/** Finds where the first file of a module is opened from, and downloads it first where that is needed. */
export async function downloadModuleWithMainFileIfNeeded(request: ModuleWithFile): Promise<MainFileLocation> {
    const { component, componentId, files, siteId } = request;
    if (!files?.length) {
        throw new CoreInternalError('File list not supplied.');
    }

    const site = await CoreSites.getSite(siteId);
    const mainFileUrl = CoreFileHelper.getFileUrl(files[0]);
    const fixedUrl = await site.checkAndFixPluginfileURL(mainFileUrl);

    if (!CoreFile.isAvailable()) {
        return { path: fixedUrl, fixedUrl };
    }

    const status = await CoreFilepool.getPackageStatus(siteId, component, componentId);
    const getLocalUrl = (): Promise<string> => CoreFilepool.getInternalUrlByUrl(siteId, mainFileUrl);

    if (status === CoreConstants.DOWNLOADING) {
        // The end of the app may have cut it short. Without a connection, the copy from before is all there is.
        const path = CoreNetwork.isOnline() ? fixedUrl : await ignoreErrors(getLocalUrl(), fixedUrl);

        return { path, fixedUrl, status };
    }
    if (status === CoreConstants.DOWNLOADED) {
        try {
            return { path: await getLocalUrl(), fixedUrl, status };
        } catch {
            // The file has gone from the device.
            await CoreFilepool.storePackageStatus(siteId, CoreConstants.NOT_DOWNLOADED, component, componentId);
        }
    }

    try {
        return { path: await downloadModuleWithMainFile(request, files, fixedUrl, status), fixedUrl, status };
    } catch (error) {
        if (status !== CoreConstants.OUTDATED) {
            throw error;
        }

        const path = await getLocalUrl().catch(() => Promise.reject(error));

        return { path, fixedUrl, status };
    }
}

async function downloadModuleWithMainFile(
    request: ModuleWithFile,
    files: RemoteFileInfo[],
    fixedUrl: string,
    status: string,
): Promise<string> {
    const { component, componentId, module, options = {}, siteId } = request;
    const isOnline = CoreNetwork.isOnline();
    if (!isOnline && status === CoreConstants.NOT_DOWNLOADED) {
        throw new CoreNetworkError();
    }

    const [mainFile] = files;
    const mainFileUrl = CoreFileHelper.getFileUrl(mainFile);
    const isContent = module.contents?.[0]?.fileurl === mainFile.fileurl;
    const download = (): Promise<void> => downloadModule(request);

    if (await CoreFilepool.shouldDownloadFileBeforeOpen(fixedUrl, mainFile.filesize ?? -1, options)) {
        await download();

        // The download has read the list of files anew. A teacher may have put another one in the old one's place.
        return CoreFilepool.getInternalUrlByUrl(
            siteId,
            isContent && module.contents?.length ? CoreFileHelper.getFileUrl(module.contents[0]) : mainFileUrl,
        );
    }

    // A large video or recording plays from the site.
    if (CoreNetwork.isWifi()) {
        void ignoreErrors(download());
    }
    if (isOnline || !CoreFileHelper.isStateDownloaded(status)) {
        return fixedUrl;
    }

    return CoreFilepool.getUrlByUrl(
        siteId,
        mainFileUrl,
        component,
        componentId,
        mainFile.timemodified ?? 0,
        false,
        false,
        mainFile,
    );
}

export async function downloadModule(request: ModuleWithFile): Promise<void> {
    const { component, componentId, courseId, files, module, siteId } = request;
    const handler = CoreCourseModulePrefetchDelegate.getPrefetchHandlerFor(module.modname);
    if (handler) {
        return handler.download(module, courseId);
    }

    await CoreFilepool.downloadOrPrefetchFiles(
        siteId,
        files ?? module.contents ?? [],
        false,
        false,
        component,
        componentId,
    );
}

/** Opens a module's file in the system's browser, or its copy without a connection. */
export async function openModuleFileInBrowser(fileUrl: string, site: CoreSite, request: ModuleWithFile): Promise<void> {
    if (!CoreNetwork.isOnline()) {
        const path = await CoreFilepool.getInternalUrlByUrl(site.getId(), fileUrl).catch(() => {
            throw new CoreNetworkError();
        });

        return CoreUtils.openFile(path, request.options);
    }

    const fixedUrl = (await site.checkAndFixPluginfileURL(fileUrl)).replace('&offline=1', '');
    void CoreUtils.openInBrowser(withoutForcedDownload(fixedUrl));

    if (CoreFile.isAvailable()) {
        // For the next time without a connection.
        void ignoreErrors(downloadModule(request));
    }
}

/** Opens a module's first file, in the way that fits it. Rejects when it can neither be downloaded nor opened. */
export async function downloadModuleAndOpenFile(request: ModuleWithFile): Promise<void> {
    const files = request.files?.length ? request.files : request.module.contents;
    if (!files?.length) {
        throw new CoreInternalError('File list not supplied.');
    }

    const site = await CoreSites.getSite(request.siteId);
    const [mainFile] = files;
    if (CoreFileHelper.shouldOpenInBrowser(mainFile)) {
        return openModuleFileInBrowser(CoreFileHelper.getFileUrl(mainFile), site, { ...request, files });
    }
    if (!CoreFileHelper.isOpenableInApp(mainFile)) {
        await CoreFileHelper.showConfirmOpenUnsupportedFile(false, mainFile);
    }

    const { path } = await downloadModuleWithMainFileIfNeeded({ ...request, files });

    if (/^https?:/i.test(path) && !path.startsWith(CoreFile.getBasePathInstant())) {
        return CoreUtils.openOnlineFile(path);
    }

    await CoreUtils.openFile(path, request.options);
}
