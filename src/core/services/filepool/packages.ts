/*
 * Stores for each site how far the packages of its components are and announces the changes. A row
 * remembers its previous status and download time, which lets a failed download be taken back:
 * storePackageStatus with DOWNLOADING saves them, and setPackagePreviousStatus restores them. Rows
 * are found by an id built from the component and the fixed component id. The functions at the end
 * work without the tables and derive group statuses, row ids and folder names.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreConstants, type DownloadStatus } from '@core/constants';
import type { PackageStatusRow } from '@core/services/database/filepool';
import { CoreFile } from '@core/services/file';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreEvents } from '@core/singletons/events';
import { fixComponentId, hashUrl, removeDownloadAttributes, removeRevisionFromUrl } from './file-ids';
import type { FilepoolPaths } from './paths';
import type { FilepoolTables } from './tables';

export interface PackageStatusChangedData {
    component: string;
    componentId: string | number;
    status: string;
}

/** The further to the right, the more a group still lacks. */
const STATUS_ORDER: string[] = [
    CoreConstants.NOT_DOWNLOADABLE,
    CoreConstants.DOWNLOADED,
    CoreConstants.DOWNLOADING,
    CoreConstants.OUTDATED,
    CoreConstants.NOT_DOWNLOADED,
];

/** How far the download of whole activities is. */
export class FilepoolPackages {
    constructor(
        private readonly tables: FilepoolTables,
        private readonly paths: FilepoolPaths,
    ) {}

    async storePackageStatus(
        siteId: string,
        status: string,
        component: string,
        componentId?: string | number,
        extra?: string,
    ): Promise<void> {
        const fixedId = fixComponentId(componentId);
        const isStart = status === CoreConstants.DOWNLOADING;
        // A package without a row is not an error here: it is about to get its first one.
        const row = await this.getPackageData(siteId, component, fixedId).catch(() => undefined);

        // Storing DOWNLOADING twice would otherwise make it its own previous status and overwrite
        // the saved download time.
        if (row?.status === status) {
            return;
        }

        // The row is written whole, so what was not passed has to be carried over. If a package
        // downloaded at 100 starts again at 200, downloadTime becomes 200 and previousDownloadTime
        // 100; the DOWNLOADED that follows keeps both.
        await this.tables.packagesTables[siteId].insert({
            id: getPackageId(component, fixedId),
            component,
            componentId: fixedId,
            status,
            previous: row?.status ?? null,
            updated: Date.now(),
            downloadTime: isStart ? CoreTimeUtils.timestamp() : (row?.downloadTime ?? null),
            previousDownloadTime: (isStart ? row?.downloadTime : row?.previousDownloadTime) ?? null,
            extra: extra ?? row?.extra ?? null,
        });
        // Sent after the row is written, so listeners that read the status get the new one.
        this.triggerPackageStatusChanged(siteId, status, component, fixedId);
    }

    /** Takes back a change, such as a download that failed. */
    async setPackagePreviousStatus(siteId: string, component: string, componentId?: string | number): Promise<string> {
        // Rejects if the package has no row.
        const row = await this.getPackageData(siteId, component, componentId);
        // Whoever removed the files during their download has ended it.
        const previous = row.previous === CoreConstants.DOWNLOADING ? row.status : row.previous;
        // DOWNLOADED, then DOWNLOADING, then a failure gives DOWNLOADED again. A first download
        // has null as previous status and ends as NOT_DOWNLOADED.
        const status = previous && previous !== CoreConstants.DOWNLOADING ? previous : CoreConstants.NOT_DOWNLOADED;

        // The extra and the previous status stay as they are. The download time goes back only if
        // the row is still DOWNLOADING, since it was the start that replaced it.
        await this.tables.packagesTables[siteId].update(
            {
                status,
                updated: Date.now(),
                ...(row.status === CoreConstants.DOWNLOADING
                    ? { downloadTime: row.previousDownloadTime ?? null }
                    : undefined),
            },
            { id: row.id },
        );
        this.triggerPackageStatusChanged(siteId, status, component, componentId);

        return status;
    }

    /** Whether the account has a package of this status, as it is stored. */
    async hasPackage(siteId: string, status: string): Promise<boolean> {
        // Packages that were never stored have no row, so asking for NOT_DOWNLOADED does not find
        // them.
        return this.tables.packagesTables[siteId].hasAny({ status });
    }

    async getStoredPackages(siteId: string): Promise<PackageStatusRow[]> {
        const packages = await this.tables.packagesTables[siteId].getMany();

        // A removed package can keep its row with this status, so a row alone does not mean that
        // there are files.
        return packages.filter(({ status }) => status !== CoreConstants.NOT_DOWNLOADED);
    }

    async getPackageStatus(siteId: string, component: string, componentId?: string | number): Promise<DownloadStatus> {
        return this.readStatus('status', siteId, component, componentId);
    }

    async getPackagePreviousStatus(
        siteId: string,
        component: string,
        componentId?: string | number,
    ): Promise<DownloadStatus> {
        return this.readStatus('previous', siteId, component, componentId);
    }

    async getPackageData(siteId: string, component: string, componentId?: string | number): Promise<PackageStatusRow> {
        // Rejects without a row; callers that can do without one catch that themselves.
        return this.tables.packagesTables[siteId].getOneByPrimaryKey({
            id: getPackageId(component, fixComponentId(componentId)),
        });
    }

    async updatePackageDownloadTime(
        siteId: string,
        component: string,
        componentId?: string | number,
        downloadTime = CoreTimeUtils.timestamp(),
    ): Promise<void> {
        const id = getPackageId(component, fixComponentId(componentId));
        // Changes neither the status nor "updated", and sends no event. The time is in seconds,
        // unlike "updated", which holds milliseconds.
        await this.tables.packagesTables[siteId].update({ downloadTime }, { id });
    }

    async clearAllPackagesStatus(siteId: string): Promise<void> {
        // Read before the deletion, because the events need the components and ids of the rows.
        const rows = await this.tables.packagesTables[siteId].getMany();
        await this.tables.packagesTables[siteId].delete();

        for (const { component, componentId } of rows.filter(row => row.component)) {
            this.triggerPackageStatusChanged(siteId, CoreConstants.NOT_DOWNLOADED, component, componentId);
        }
    }

    triggerPackageStatusChanged(
        siteId: string,
        status: string,
        component: string,
        componentId?: string | number,
    ): void {
        // Some callers pass the id as they received it, so it is fixed here for the listeners.
        const data: PackageStatusChangedData = { component, componentId: fixComponentId(componentId), status };
        CoreEvents.trigger(CoreEvents.PACKAGE_STATUS_CHANGED, data, siteId);
    }

    /** The folder into which a package's archive is unpacked; whoever unpacks it makes the folder. */
    async getPackageDirPathByUrl(siteId: string, url: string): Promise<string> {
        // The address is brought into the form for downloads, for which the site may have to be
        // asked.
        const file = await this.paths.fixPluginfileURL(siteId, url);
        const dirName = getPackageDirNameByUrl(CoreFileHelper.getFileUrl(file));

        // The empty extension keeps getFilePath from looking for a stored file's extension: the
        // folder name is already complete.
        return this.paths.getFilePath(siteId, dirName, '');
    }

    async getPackageDirUrlByUrl(siteId: string, url: string): Promise<string> {
        this.paths.checkFileSystem();

        // Rejects as long as nobody has made the folder.
        return (await CoreFile.getDir(await this.getPackageDirPathByUrl(siteId, url))).toURL();
    }

    private async readStatus(
        field: 'status' | 'previous',
        siteId: string,
        component: string,
        componentId?: string | number,
    ): Promise<DownloadStatus> {
        const row = await this.getPackageData(siteId, component, componentId).catch(() => undefined);

        // Covers a missing row as well as a previous status of null, which a package has after its
        // first change.
        return (row?.[field] || CoreConstants.NOT_DOWNLOADED) as DownloadStatus;
    }
}

/** The address of the package's folder that a stored file is in. Files that came alone have none. */
export function getPackageFolder(fileUrl: string): string | undefined {
    // ".../sites/x/filepool/book/img/a.png" gives ".../sites/x/filepool/book". In
    // ".../sites/x/filepool/a.png" no slash follows the name, so the result is undefined.
    return /^.*\/sites\/[^/]+\/filepool\/[^/]+(?=\/)/.exec(fileUrl)?.[0];
}

export function getPackageId(component: string, componentId: string | number): string {
    // The quotes keep texts apart from numbers: 5 gives book#5, and "x5" gives book#"x5".
    return `${component}#${typeof componentId === 'number' ? componentId : `"${componentId}"`}`;
}

/** Adds one package's status to the status of a group: the group lacks as much as the member that lacks most. */
export function determinePackagesStatus(current: string | undefined, packageStatus: string): DownloadStatus {
    const status = current || CoreConstants.NOT_DOWNLOADABLE;

    // An unknown package status has position -1 and so never wins. The start value is the lowest
    // status, which lets a loop over the members begin with undefined.
    return (
        STATUS_ORDER.indexOf(packageStatus) > STATUS_ORDER.indexOf(status) ? packageStatus : status
    ) as DownloadStatus;
}

export function getPackageDirNameByUrl(fileUrl: string): string {
    // Without the revision, a newer version of the package keeps its folder name.
    const url = removeRevisionFromUrl(fileUrl);
    if (!url.includes('/webservice/pluginfile')) {
        return hashUrl(url);
    }

    const cleanUrl = removeDownloadAttributes(url);
    const extension = CoreMimetypeUtils.guessExtensionFromUrl(cleanUrl);

    // "php" would come from the script that sends the file, not from the package, and is left out.
    return hashUrl(cleanUrl) + (extension && extension !== 'php' ? `.${extension}` : '');
}
