import { Injectable } from '@angular/core';
import { CoreDelegate } from '@core/classes/delegate';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreConstants, type DownloadStatus } from '@core/constants';
import { CoreFileHelper, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import type { DownloadSizeInfo } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { CoreCourse } from './course';
import { canUserViewModule } from './course-helper/visibility';
import type { ActivityDownloadHandler, ModuleUpdatesEntry } from './module-prefetch/handler';
import { ModuleDownloadRuns, type OnDownloadProgress } from './module-prefetch/runs';
import { getFilesSizeOnDevice, getStoredAnswersSize } from './module-prefetch/sizes';
import { type ModulePackage, ModuleStatusCache } from './module-prefetch/status-cache';
import {
    type CheckUpdatesAnswer,
    type CourseUpdates,
    ModuleUpdateChecks,
    type UpdateCheckEntry,
    type UpdateCheckLists,
} from './module-prefetch/update-checks';
import type { CourseModuleRecord } from './types';

export type { ActivityDownloadHandler, ModuleUpdatesEntry } from './module-prefetch/handler';
export type { OnDownloadProgress, PrefetchProgress } from './module-prefetch/runs';
export type { CourseUpdates } from './module-prefetch/update-checks';

/** The download status of many modules. Modules that can't be downloaded are left out. */
export interface ModulesStatusSummary {
    total: number;

    /** The group lacks as much as the module that lacks most. */
    status: DownloadStatus;
    [CoreConstants.NOT_DOWNLOADED]: CourseModuleRecord[];
    [CoreConstants.DOWNLOADED]: CourseModuleRecord[];
    [CoreConstants.DOWNLOADING]: CourseModuleRecord[];
    [CoreConstants.OUTDATED]: CourseModuleRecord[];
}

export interface ModuleStatusResult {
    status: DownloadStatus;

    /** Whether the status may answer later questions. */
    updateStatus: boolean;
}

/**
 * Knows how each type of activity is downloaded, and which modules are on the device.
 *
 * The file pool keeps the status of each module as a package's; here it is combined with what the site tells about changes.
 */
@Injectable({ providedIn: 'root' })
export class CoreCourseModulePrefetchDelegateService extends CoreDelegate<ActivityDownloadHandler> {
    protected override readonly handlerNameProperty = 'modName';

    /** Sites switch a type off by one name, with all that belongs to it. */
    protected override readonly featurePrefix = 'CoreCourseModuleDelegate_';

    private readonly updates = new ModuleUpdateChecks(this);
    private readonly runs = new ModuleDownloadRuns(this);

    /** By site. What is still being found out when the user leaves ends up in a cache that nobody reads. */
    private statusCaches: Record<string, ModuleStatusCache> = {};

    constructor() {
        super('CoreCourseModulePrefetchDelegate');
    }

    /** Follows what happens to downloads. */
    initialize(): void {
        CoreEvents.on(CoreEvents.LOGOUT, () => this.clearStatusCache());

        CoreEvents.on(CoreEvents.PACKAGE_STATUS_CHANGED, ({ siteId, component, componentId, status }) => {
            if (siteId === CoreSites.getCurrentSiteId()) {
                this.updateStatusCache(status, component, componentId);
            }
        });

        CoreEvents.on(CoreEvents.COMPONENT_FILE_ACTION, data => {
            if (data.siteId === CoreSites.getCurrentSiteId() && CoreFilepool.isFileEventDownloadedOrDeleted(data)) {
                this.getStatusCache().invalidate(getPackage(data.component, data.componentId));
            }
        });
    }

    /** Nothing when the type can't be downloaded, or the site has switched it off. */
    getPrefetchHandlerFor(moduleName: string): ActivityDownloadHandler | undefined {
        return this.getHandler(moduleName, true);
    }

    // Status.

    /**
     * @param updates What changed in the course; false when that can't be told. Without it, the site is asked.
     * @param refresh Finds the status out anew.
     */
    async getModuleStatus(
        module: CourseModuleRecord,
        courseId: number,
        updates?: CourseUpdates | false,
        refresh = false,
        sectionId?: number,
    ): Promise<DownloadStatus> {
        const handler = this.getPrefetchHandlerFor(module.modname);
        if (!handler) {
            return CoreConstants.NOT_DOWNLOADABLE;
        }

        const cache = this.getStatusCache();
        const modulePackage = getPackage(handler.component, module.id);
        const cachedStatus = cache.get(modulePackage, 'status');
        cache.storeCourseAndSection(modulePackage, courseId, sectionId);

        if (!refresh && cachedStatus) {
            return this.determineModuleStatus(module, cachedStatus);
        }

        const { status, updateStatus } = await this.calculateModuleStatus(
            handler,
            module,
            courseId,
            updates,
            sectionId,
        );
        if (updateStatus) {
            cache.updateStatus(modulePackage, status, courseId, sectionId);
        }

        return this.determineModuleStatus(module, status);
    }

    /**
     * @param onlyToDisplay Leaves out modules that don't count where the status only chooses a button.
     * @param checkUpdates Whether to ask the site what has changed.
     */
    async getModulesStatus(
        modules: CourseModuleRecord[],
        courseId: number,
        sectionId?: number,
        refresh = false,
        onlyToDisplay = false,
        checkUpdates = true,
    ): Promise<ModulesStatusSummary> {
        const cache = this.getStatusCache();
        const summary: ModulesStatusSummary = {
            total: 0,
            status: CoreConstants.NOT_DOWNLOADABLE,
            [CoreConstants.NOT_DOWNLOADED]: [],
            [CoreConstants.DOWNLOADED]: [],
            [CoreConstants.DOWNLOADING]: [],
            [CoreConstants.OUTDATED]: [],
        };
        const updates = checkUpdates
            ? await ignoreErrors(this.getCourseUpdatesByCourseId(courseId), false as const)
            : false;

        await Promise.all(
            modules.map(async module => {
                const handler = this.getPrefetchHandlerFor(module.modname);
                if (!handler || (onlyToDisplay && handler.skipListStatus)) {
                    return;
                }

                let status: string;
                try {
                    status = await this.getModuleStatus(module, courseId, updates, refresh, sectionId);
                } catch (error) {
                    const lastStatus = cache.get(getPackage(handler.component, module.id), 'status', true);
                    if (!lastStatus) {
                        throw error;
                    }

                    status = lastStatus;
                }

                if (isListed(status)) {
                    summary.status = CoreFilepool.determinePackagesStatus(summary.status, status);
                    summary[status].push(module);
                    summary.total++;
                }
            }),
        );

        return summary;
    }

    /** The time is in seconds. */
    async getModuleStatusAndDownloadTime(
        module: CourseModuleRecord,
        courseId: number,
    ): Promise<{ status: string; downloadTime?: number }> {
        const handler = this.getPrefetchHandlerFor(module.modname);
        if (!handler) {
            return { status: CoreConstants.NOT_DOWNLOADABLE };
        }

        const siteId = CoreSites.getCurrentSiteId();
        const status = this.getStatusCache().get(getPackage(handler.component, module.id), 'status');
        if (status && !CoreFileHelper.isStateDownloaded(status)) {
            return { status };
        }
        if (!(await this.isModuleDownloadable(module, courseId))) {
            return { status: CoreConstants.NOT_DOWNLOADABLE };
        }

        try {
            const row = await CoreFilepool.getPackageData(siteId, handler.component, module.id);

            return { status: row.status || CoreConstants.NOT_DOWNLOADED, downloadTime: row.downloadTime || 0 };
        } catch {
            return { status: CoreConstants.NOT_DOWNLOADED };
        }
    }

    /** Gives the type's handler the last word, and goes on with a download that was cut short. */
    determineModuleStatus(module: CourseModuleRecord, status: string): DownloadStatus {
        const handler = this.getPrefetchHandlerFor(module.modname);
        if (!handler) {
            return status as DownloadStatus;
        }

        if (status === CoreConstants.DOWNLOADING) {
            const siteId = CoreSites.getCurrentSiteId();
            if (!CoreFilepool.getPackageDownloadPromise(siteId, handler.component, module.id)) {
                // Joins the download if the handler runs one.
                void ignoreErrors(handler.prefetch(module, module.course));
            }

            return status;
        }

        return (handler.determineStatus?.(module, status, true) ?? status) as DownloadStatus;
    }

    async isModuleDownloadable(module: CourseModuleRecord, courseId: number): Promise<boolean> {
        if ('uservisible' in module && !canUserViewModule(module)) {
            return false;
        }

        const handler = this.getPrefetchHandlerFor(module.modname);
        if (!handler?.isDownloadable) {
            return !!handler;
        }

        const cache = this.getStatusCache();
        const modulePackage = getPackage(handler.component, module.id);
        const cached = cache.get(modulePackage, 'downloadable');
        if (cached !== undefined) {
            return cached;
        }

        try {
            return cache.set(modulePackage, 'downloadable', await handler.isDownloadable(module, courseId));
        } catch {
            return false;
        }
    }

    /** Whether the site can tell that the module has changed. */
    async canModuleUseCheckUpdates(module: CourseModuleRecord, courseId: number): Promise<boolean> {
        const handler = this.getPrefetchHandlerFor(module.modname);

        return handler?.canUseCheckUpdates ? handler.canUseCheckUpdates(module, courseId) : !!handler;
    }

    /** Takes a status that became known elsewhere. */
    updateStatusCache(
        status: string,
        component: string,
        componentId?: string | number,
        courseId?: number,
        sectionId?: number,
    ): void {
        this.getStatusCache().updateStatus(getPackage(component, componentId), status, courseId, sectionId);
    }

    /** Has the module's status and sizes found out anew. */
    invalidateModuleStatusCache(module: Pick<CourseModuleRecord, 'id' | 'modname'>): void {
        const handler = this.getPrefetchHandlerFor(module.modname);
        if (handler) {
            this.getStatusCache().invalidate(getPackage(handler.component, module.id));
        }
    }

    clearStatusCache(): void {
        this.statusCaches = {};
    }

    // Changes on the site.

    getCourseUpdates(modules: CourseModuleRecord[], courseId: number): Promise<CourseUpdates> {
        return this.updates.getCourseUpdates(modules, courseId);
    }

    /** Of all the course's modules, so that its sections share one answer. */
    async getCourseUpdatesByCourseId(courseId: number): Promise<CourseUpdates> {
        const sections = await CoreCourse.getSections(courseId, false, true, { omitExpires: true });

        return this.getCourseUpdates(CoreCourse.getSectionsModules(sections), courseId);
    }

    fetchCourseUpdates(modules: CourseModuleRecord[], courseId: number, siteId: string): Promise<CourseUpdates> {
        return this.updates.fetchCourseUpdates(modules, courseId, siteId);
    }

    createToCheckList(modules: CourseModuleRecord[], courseId: number): Promise<UpdateCheckLists> {
        return this.updates.createToCheckList(modules, courseId);
    }

    treatCheckUpdatesResult(
        toCheckList: UpdateCheckEntry[],
        response: CheckUpdatesAnswer,
        result: CourseUpdates,
        previousTime?: number,
    ): CourseUpdates {
        return this.updates.treatCheckUpdatesResult(toCheckList, response, result, previousTime);
    }

    /** Resolves with null for a module that isn't on the device or can't be checked. */
    getModuleUpdates(
        module: CourseModuleRecord,
        courseId: number,
        ignoreCache?: boolean,
        siteId?: string,
    ): Promise<ModuleUpdatesEntry | null> {
        return this.updates.getModuleUpdates(module, courseId, ignoreCache, siteId);
    }

    /** Whether something changed that makes the downloaded module outdated. */
    async moduleHasUpdates(module: CourseModuleRecord, courseId: number, updates: CourseUpdates): Promise<boolean> {
        const entry = updates[module.id];
        const handler = this.getPrefetchHandlerFor(module.modname);
        if (handler?.hasUpdates) {
            return handler.hasUpdates(module, courseId, entry);
        }
        if (!entry || !entry.updates?.length) {
            return false;
        }

        const pattern = handler?.updatesNames;

        // `search` starts anew each time, whatever the flags of the pattern.
        return !pattern || entry.updates.some(({ name }) => name.search(pattern) >= 0);
    }

    invalidateCourseUpdates(courseId: number): Promise<void> {
        return this.updates.invalidateCourse(courseId);
    }

    invalidateModuleUpdates(courseId: number, moduleId: number, siteId?: string): Promise<void> {
        return this.updates.invalidateModule(courseId, moduleId, siteId);
    }

    // Downloads.

    /**
     * Downloads many modules as one run. A second call with the same id joins the run.
     *
     * Rejects with the first failure in the list's order, once all modules have ended.
     */
    prefetchModules(
        id: string,
        modules: CourseModuleRecord[],
        courseId: number,
        onProgress?: OnDownloadProgress,
    ): Promise<void> {
        return this.runs.prefetch(id, modules, courseId, onProgress);
    }

    isBeingDownloaded(id: string): boolean {
        return this.runs.isRunning(id);
    }

    /** Tells the listener how far the run is, and every step from now on. */
    setOnProgress(id: string, onProgress: OnDownloadProgress): void {
        this.runs.setOnProgress(id, onProgress);
    }

    /**
     * @param single Whether the module is downloaded by itself, and not with its section or course.
     * @param siteId The account that was in use when the user wanted it.
     */
    async prefetchModule(
        module: CourseModuleRecord,
        courseId: number,
        single?: boolean,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<void> {
        await this.syncBeforeDownload(module, courseId, siteId);
        await this.getPrefetchHandlerFor(module.modname)?.prefetch(module, courseId, single);
    }

    /** Downloads what is needed to open the module now. */
    async downloadModule(module: CourseModuleRecord, courseId: number, dirPath?: string): Promise<void> {
        await this.syncBeforeDownload(module, courseId, CoreSites.getCurrentSiteId());
        await this.getPrefetchHandlerFor(module.modname)?.download(module, courseId, dirPath);
    }

    private async syncBeforeDownload(module: CourseModuleRecord, courseId: number, siteId: string): Promise<void> {
        await this.syncModule(module, courseId);
        if (siteId !== CoreSites.getCurrentSiteId()) {
            // Handlers download for the account in use, and its site has other modules with the same ids.
            throw new CoreCanceledError();
        }
    }

    /** Sends what the user did without a connection. Resolves with nothing when that fails. */
    async syncModule<Result = unknown>(module: CourseModuleRecord, courseId: number): Promise<Result | undefined> {
        const handler = this.getPrefetchHandlerFor(module.modname);
        if (!handler?.sync) {
            return undefined;
        }

        const result = await ignoreErrors(handler.sync(module, courseId));
        this.invalidateModuleStatusCache(module);

        return result as Result | undefined;
    }

    async syncModules(modules: CourseModuleRecord[], courseId: number): Promise<void> {
        await Promise.all(modules.map(module => this.syncModule(module, courseId)));
        await ignoreErrors(this.invalidateCourseUpdates(courseId));
    }

    /** Goes on with the downloads that the end of the app cut short. */
    async resumeDownloads(modules: CourseModuleRecord[]): Promise<void> {
        const siteId = CoreSites.getCurrentSiteId();

        // Seldom is there anything, and a course can have hundreds of modules.
        if (!(await CoreFilepool.hasPackage(siteId, CoreConstants.DOWNLOADING))) {
            return;
        }

        await Promise.all(
            modules.map(async module => {
                const component = this.getPrefetchHandlerFor(module.modname)?.component;
                const status = component && (await CoreFilepool.getPackageStatus(siteId, component, module.id));

                if (status === CoreConstants.DOWNLOADING && siteId === CoreSites.getCurrentSiteId()) {
                    this.determineModuleStatus(module, status);
                }
            }),
        );
    }

    // Sizes and files.

    /** What is still to download of these modules. */
    async getDownloadSize(modules: CourseModuleRecord[], courseId: number): Promise<DownloadSizeInfo> {
        const status = await this.getModulesStatus(modules, courseId);
        const sizes = await Promise.all(
            [...status[CoreConstants.NOT_DOWNLOADED], ...status[CoreConstants.OUTDATED]].map(module =>
                this.getModuleDownloadSize(module, courseId),
            ),
        );

        return {
            size: sizes.reduce((sum, { size }) => sum + size, 0),
            total: sizes.every(({ total }) => total),
        };
    }

    async getModuleDownloadSize(
        module: CourseModuleRecord,
        courseId: number,
        single?: boolean,
    ): Promise<DownloadSizeInfo> {
        const handler = this.getPrefetchHandlerFor(module.modname);
        if (!handler) {
            return { size: 0, total: false };
        }

        const cache = this.getStatusCache();
        if (!(await this.isModuleDownloadable(module, courseId))) {
            return { size: 0, total: true };
        }

        const modulePackage = getPackage(handler.component, module.id);
        const cached = cache.get(modulePackage, 'downloadSize');
        if (cached) {
            return cached;
        }

        try {
            return cache.set(modulePackage, 'downloadSize', await handler.getDownloadSize(module, courseId, single));
        } catch (error) {
            const lastSize = cache.get(modulePackage, 'downloadSize', true);
            if (!lastSize) {
                throw error;
            }

            return lastSize;
        }
    }

    /** Bytes of the module's files on the device. */
    async getModuleDownloadedSize(module: CourseModuleRecord, courseId: number): Promise<number> {
        const handler = this.getPrefetchHandlerFor(module.modname);
        const siteId = CoreSites.getCurrentSiteId();
        const cache = this.getStatusCache();
        if (!handler || !(await this.isModuleDownloadable(module, courseId))) {
            return 0;
        }

        const modulePackage = getPackage(handler.component, module.id);
        const cached = cache.get(modulePackage, 'downloadedSize');
        if (cached !== undefined) {
            return cached;
        }

        try {
            const size = handler.getDownloadedSize
                ? await handler.getDownloadedSize(module, courseId)
                : await getFilesSizeOnDevice(await this.getModuleFiles(module, courseId), siteId);

            return cache.set(modulePackage, 'downloadedSize', size);
        } catch {
            return cache.get(modulePackage, 'downloadedSize', true) ?? 0;
        }
    }

    /** Bytes of all that the device keeps for the module: its files and the site's answers. */
    async getModuleStoredSize(module: CourseModuleRecord, courseId: number): Promise<number> {
        const handler = this.getPrefetchHandlerFor(module.modname);
        const [filesSize, answersSize] = await Promise.all([
            this.getModuleDownloadedSize(module, courseId),
            handler ? getStoredAnswersSize(handler.component, module.id) : 0,
        ]);

        return filesSize + answersSize || 0;
    }

    async getModuleFiles(module: CourseModuleRecord, courseId: number): Promise<RemoteFileInfo[]> {
        const handler = this.getPrefetchHandlerFor(module.modname);
        if (handler?.getFiles) {
            return handler.getFiles(module, courseId);
        }

        await handler?.loadContents?.(module, courseId);

        return module.contents ?? [];
    }

    async removeModuleFiles(module: CourseModuleRecord, courseId: number): Promise<void> {
        const handler = this.getPrefetchHandlerFor(module.modname);
        const siteId = CoreSites.getCurrentSiteId();
        const cache = this.getStatusCache();

        if (!handler) {
            await Promise.allSettled(
                (module.contents ?? []).map(file =>
                    CoreFilepool.removeFileByUrl(siteId, CoreFileHelper.getFileUrl(file)),
                ),
            );

            return;
        }

        const { component } = handler;
        await handler.removeFiles?.(module, courseId);
        // The site doesn't tell those that a teacher has replaced, nor any without a connection.
        await CoreFilepool.removeFilesByComponent(siteId, component, module.id);

        const modulePackage = getPackage(component, module.id);
        cache.set(modulePackage, 'downloadedSize', 0);

        if (await this.isModuleDownloadable(module, courseId)) {
            await CoreFilepool.storePackageStatus(siteId, CoreConstants.NOT_DOWNLOADED, component, module.id);
        } else if (
            (await CoreFilepool.getPackageStatus(siteId, component, module.id)) !== CoreConstants.NOT_DOWNLOADED
        ) {
            // Nobody can open it now, but it may come back, and then without files.
            await CoreFilepool.storePackageStatus(siteId, CoreConstants.NOT_DOWNLOADED, component, module.id);
            cache.invalidate(modulePackage);
        }
    }

    /** Has the modules' data read again from the site. Their files stay. */
    async invalidateModules(modules: CourseModuleRecord[], courseId: number): Promise<void> {
        await Promise.all([
            this.invalidateCourseUpdates(courseId),
            ...modules.map(async module => {
                const handler = this.getPrefetchHandlerFor(module.modname);
                await ignoreErrors(handler?.invalidateModule?.(module, courseId));
                this.invalidateModuleStatusCache(module);
            }),
        ]);
    }

    /** Finds a module's status out, from what the device has and what the site tells. */
    protected async calculateModuleStatus(
        handler: ActivityDownloadHandler,
        module: CourseModuleRecord,
        courseId: number,
        updates?: CourseUpdates | false,
        sectionId?: number,
    ): Promise<ModuleStatusResult> {
        const siteId = CoreSites.getCurrentSiteId();

        if (!(await this.isModuleDownloadable(module, courseId))) {
            // Found out quickly, and it may be seen again at any time.
            return { status: CoreConstants.NOT_DOWNLOADABLE, updateStatus: false };
        }

        const row = await ignoreErrors(CoreFilepool.getPackageData(siteId, handler.component, module.id));
        const status = (row?.status || CoreConstants.NOT_DOWNLOADED) as DownloadStatus;
        if (status !== CoreConstants.DOWNLOADED) {
            return { status, updateStatus: true };
        }
        if (updates === undefined) {
            const courseUpdates = await ignoreErrors(
                waitBriefly(this.getCourseUpdatesByCourseId(courseId), CoreSites.getCurrentSite()),
            );

            // Meanwhile it may have been removed, or downloaded again.
            return this.calculateModuleStatus(handler, module, courseId, courseUpdates ?? false, sectionId);
        }

        const downloadTime = row?.downloadTime ?? 0;
        const answer = (updates && updates[module.id]) || undefined;
        if (!updates || (answer?.since ?? downloadTime) !== downloadTime) {
            // Nobody has told, or only of an older copy. The next question may find the site again.
            return { status, updateStatus: false };
        }
        if (updates[module.id] === false && !(await this.canModuleUseCheckUpdates(module, courseId))) {
            // There may be news that the site's check misses. Nothing is stored: without a connection the copy is as good as any.
            return { status: CoreConstants.OUTDATED, updateStatus: true };
        }
        if (!(await this.moduleHasUpdates(module, courseId, updates))) {
            return { status, updateStatus: true };
        }

        // Also without a connection the module is outdated from now on.
        await ignoreErrors(
            CoreFilepool.storePackageStatus(siteId, CoreConstants.OUTDATED, handler.component, module.id),
        );

        return { status: CoreConstants.OUTDATED, updateStatus: true };
    }

    private getStatusCache(): ModuleStatusCache {
        const siteId = CoreSites.getCurrentSiteId();

        return (this.statusCaches[siteId] ??= new ModuleStatusCache(siteId));
    }
}

function getPackage(component: string, componentId?: string | number): ModulePackage {
    return { component, componentId: CoreFilepool.fixComponentId(componentId) };
}

type ListedStatus = Exclude<DownloadStatus, typeof CoreConstants.NOT_DOWNLOADABLE>;

function isListed(status: string): status is ListedStatus {
    const listed: string[] = [
        CoreConstants.NOT_DOWNLOADED,
        CoreConstants.DOWNLOADED,
        CoreConstants.DOWNLOADING,
        CoreConstants.OUTDATED,
    ];

    return listed.includes(status);
}

export const CoreCourseModulePrefetchDelegate = makeSingleton(CoreCourseModulePrefetchDelegateService);
