/*
 * Works out what the device holds of a module, and downloads or removes a module by itself. The
 * info for a screen joins three reads: the stored size, the status from the prefetch delegate, and
 * the last download time from the file pool's package record. Downloading and removing go through
 * the same delegate, so that a later status read goes to the place that handled the change. Cached
 * answers have to be invalidated before the reads start, because the reads run side by side.
 */
import { CoreConstants, type DownloadStatus } from '@core/constants';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import type { DownloadSizeInfo } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { dayjs } from '@core/utils/dates';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourse } from '../course';
import type { ActivityDownloadHandler } from '../module-prefetch/handler';
import { CoreCourseModulePrefetchDelegate } from '../module-prefetch-delegate';
import type { CourseModuleRecord } from '../types';

export interface PackageLastDownload {
    /** Seconds, or 0 when the device has no copy. */
    downloadTime: number;
    /**
     * Relative such as "3 days ago" or a short date, and empty exactly when downloadTime is 0.
     */
    downloadTimeReadable: string;
}

/** What the device keeps for a module. */
export interface ModulePrefetchInfo extends PackageLastDownload {
    /** Bytes, files and the site's answers together. */
    size: number;
    sizeReadable: string;
    status: DownloadStatus;
    statusIcon?: string;
}

/**
 * A status without an entry here gives an undefined icon, so callers must be ready to show none.
 */
const STATUS_ICONS: Record<string, string | undefined> = {
    [CoreConstants.NOT_DOWNLOADED]: CoreConstants.ICON_NOT_DOWNLOADED,
    [CoreConstants.DOWNLOADING]: CoreConstants.ICON_DOWNLOADING,
    [CoreConstants.OUTDATED]: CoreConstants.ICON_OUTDATED,
};

/** From then on a date says more than the number of days. */
const RELATIVE_TIME_LIMIT = 7 * CoreConstants.SECONDS_DAY;

export async function getModulePrefetchInfo(
    module: CourseModuleRecord,
    courseId: number,
    invalidateCache = false,
    component = '',
): Promise<ModulePrefetchInfo> {
    // Both invalidations have to end before the reads below, or these could still answer from the
    // old cache. A failure to invalidate the course updates is ignored, and the info is then built
    // all the same.
    if (invalidateCache) {
        CoreCourseModulePrefetchDelegate.invalidateModuleStatusCache(module);
        await ignoreErrors(CoreCourseModulePrefetchDelegate.invalidateCourseUpdates(courseId));
    }

    // The reads don't depend on each other and run together. If the size or the status fails the
    // whole call rejects, while the last download turns a failed lookup into "no copy".
    const [size, status, lastDownload] = await Promise.all([
        CoreCourseModulePrefetchDelegate.getModuleStoredSize(module, courseId),
        CoreCourseModulePrefetchDelegate.getModuleStatus(module, courseId),
        getModulePackageLastDownloaded(module, component),
    ]);

    return {
        size,
        sizeReadable: CoreTextUtils.bytesToSize(size, 2),
        status,
        statusIcon: STATUS_ICONS[status],
        ...lastDownload,
    };
}

export async function getModulePackageLastDownloaded(
    module: Pick<CourseModuleRecord, 'id'>,
    component = '',
): Promise<PackageLastDownload> {
    // A failed lookup becomes undefined and is treated like a package that was never stored.
    const row = await ignoreErrors(CoreFilepool.getPackageData(CoreSites.getCurrentSiteId(), component, module.id));
    // A time alone is not enough: the stored status must also count as downloaded, or the time is
    // reported as 0.
    if (!row?.downloadTime || !CoreFileHelper.isStateDownloaded(row.status ?? '')) {
        return { downloadTime: 0, downloadTimeReadable: '' };
    }

    const { downloadTime } = row;
    // Both times are in seconds. A download of 3 days ago is under the limit of 7 days and reads
    // as relative time; one of exactly 7 days ago already gets a date.
    const isRecent = CoreTimeUtils.timestamp() - downloadTime < RELATIVE_TIME_LIMIT;

    // The stored seconds are multiplied by 1000 because both formatters are given milliseconds.
    return {
        downloadTime,
        downloadTimeReadable: isRecent
            ? dayjs(downloadTime * 1000).fromNow()
            : CoreTimeUtils.userDate(downloadTime * 1000, 'core.strftimedatetimeshort'),
    };
}

/** Downloads a module by itself, after asking when that is a lot. */
export async function prefetchModule(
    handler: Pick<ActivityDownloadHandler, 'invalidateContent'>,
    module: CourseModuleRecord,
    size: DownloadSizeInfo,
    courseId: number,
    refresh?: boolean,
    siteId = CoreSites.getCurrentSiteId(),
): Promise<void> {
    // This comes first because a rejection here ends the call with nothing invalidated or
    // downloaded. The default for siteId was taken at the time of the call, so it doesn't move if
    // the account changes while the question is open.
    await CoreDomUtils.confirmDownloadSize(size);

    // Old content is invalidated before the download so that the download doesn't reuse it. When
    // that fails the download goes on.
    if (refresh) {
        await ignoreErrors(handler.invalidateContent(module.id, courseId));
    }

    await CoreCourseModulePrefetchDelegate.prefetchModule(module, courseId, true, siteId);
}

/** Leaves the pictures of the course's sections, also with the last activity. */
export async function removeFilesAndAnswers(module: CourseModuleRecord, courseId: number): Promise<void> {
    // Without a handler for the activity type there is no component to look up, so the cached
    // answers are left alone and the other two steps still run.
    const handler = CoreCourseModulePrefetchDelegate.getPrefetchHandlerFor(module.modname);

    await Promise.all([
        CoreCourseModulePrefetchDelegate.removeModuleFiles(module, courseId),
        handler ? CoreSites.getCurrentSite()?.deleteComponentFromCache(handler.component, module.id) : undefined,
        CoreCourse.setCourseIncomplete(courseId),
    ]);
}
