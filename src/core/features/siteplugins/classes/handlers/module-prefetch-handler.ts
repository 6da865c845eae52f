/*
 * Fetches what an activity needs offline, and invalidates it again. `download` and `prefetch` run
 * the same work inside `prefetchPackage`, which hands them the site ID, and differ only in a flag.
 * That work gets the files and the plug-in's offline functions side by side; for resources the
 * list of contents is loaded before their files. `invalidateContent` covers the files, the module
 * and each offline function, with arguments of the same shape.
 */
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import { CoreCourse } from '@core/features/course/services/course';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreFilepool } from '@core/services/filepool';
import type { DownloadSizeInfo } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { allPromises } from '@core/utils/promises';
import { isTrueOrOne } from '@core/utils/values';
import { CoreSitePlugins } from '../../services/siteplugins';
import type { ContentArguments, PluginHandlerDeclaration } from '../../services/types';

/** Downloads activities whose type a plug-in brings: their files, and what the plug-in names as `offlinefunctions`. */
export class CoreSitePluginsModulePrefetchHandler extends CoreCourseActivityPrefetchHandlerBase {
    /** Whether its contents are files, which are listed with the module. */
    readonly isResource: boolean;

    /**
     * Parameter properties are assigned once `super()` returns, so these values replace the
     * base's, but the base's constructor can't see them yet.
     */
    constructor(
        public override component: string,
        public override name: string,
        public override modName: string,
        private readonly handlerSchema: PluginHandlerDeclaration,
    ) {
        super();
        this.isResource = isTrueOrOne(handlerSchema.isresource);

        if (handlerSchema.updatesnames) {
            try {
                // An invalid pattern makes `RegExp` throw before the assignment happens, so the
                // inherited `updatesNames` stays in force.
                this.updatesNames = new RegExp(handlerSchema.updatesnames);
            } catch {
                // The usual ones count.
            }
        }
    }

    override async download(module: CourseModuleRecord, courseId: number, dirPath?: string): Promise<void> {
        await this.prefetchPackage(module, courseId, siteId =>
            this.downloadPrefetchPlugin(module, courseId, false, dirPath, siteId),
        );
    }

    override async prefetch(
        module: CourseModuleRecord,
        courseId: number,
        _single?: boolean,
        dirPath?: string,
    ): Promise<void> {
        await this.prefetchPackage(module, courseId, siteId =>
            this.downloadPrefetchPlugin(module, courseId, true, dirPath, siteId),
        );
    }

    /** Only the download itself could tell. */
    override async getDownloadSize(): Promise<DownloadSizeInfo> {
        return { size: -1, total: false };
    }

    async loadContents(module: CourseModuleRecord, courseId: number, ignoreCache?: boolean): Promise<void> {
        // For other types this resolves without doing anything, so callers needn't check the type
        // first.
        if (this.isResource) {
            await CoreCourse.loadModuleContents(module, courseId, undefined, false, ignoreCache);
        }
    }

    override async invalidateContent(moduleId: number, courseId: number): Promise<void> {
        const site = CoreSites.getCurrentSite();
        // Without a current site there is no user or site ID to build from, so it ends quietly.
        if (!site) {
            return;
        }

        const siteId = site.getId();
        const args = this.getArgs(moduleId, courseId, site.getUserId());
        // A name here can be a web service of the site or a method of the plug-in. For a web
        // service the calls are invalidated whatever their parameters; for a method, the content
        // for these arguments.
        const functions = Object.keys(this.handlerSchema.offlinefunctions ?? {});

        await allPromises([
            CoreFilepool.invalidateFilesByComponent(siteId, this.component, moduleId),
            CoreCourse.invalidateModule(moduleId, siteId),
            ...functions.map(name =>
                site.wsAvailable(name)
                    ? // Screens call it with other parameters.
                      CoreSitePlugins.invalidateAllCallWSForMethod(name, siteId)
                    : CoreSitePlugins.invalidateContent(this.component, name, args, siteId),
            ),
        ]);
    }

    async downloadPrefetchPlugin(
        module: CourseModuleRecord,
        courseId: number,
        prefetch: boolean,
        dirPath?: string,
        siteId?: string,
    ): Promise<void> {
        // The user ID in the arguments has to belong to the site being downloaded for, which
        // needn't be the current one.
        const site = await CoreSites.getSite(siteId);
        const args = this.getArgs(module.id, courseId, site.getUserId());

        // Both parts run at once. If one fails, this rejects straight away, but the other isn't
        // cancelled.
        await Promise.all([
            this.downloadOrPrefetchFiles(site.getId(), module, courseId, prefetch, dirPath),
            CoreSitePlugins.prefetchFunctions(
                this.component,
                args,
                this.handlerSchema,
                courseId,
                module,
                prefetch,
                dirPath,
                site,
            ),
        ]);
    }

    async downloadOrPrefetchFiles(
        siteId: string,
        module: CourseModuleRecord,
        courseId: number,
        prefetch: boolean,
        dirPath?: string,
    ): Promise<void> {
        // Has to finish before the content files are listed, since they are read from the module
        // that this fills. `true` asks to ignore the cache.
        await this.loadContents(module, courseId, true);

        const introFiles = await this.getIntroFiles(module, courseId);
        const contentFiles = this.getContentDownloadableFiles(module);
        const fetch = (files: typeof introFiles, path?: string): Promise<void> =>
            CoreFilepool.downloadOrPrefetchFiles(siteId, files, prefetch, false, this.component, module.id, path);

        // Only content files go into `dirPath`; intro files are fetched without a path. With no
        // path, or an empty one, a single call takes both lists.
        await (dirPath
            ? Promise.all([fetch(introFiles), fetch(contentFiles, dirPath)])
            : fetch([...introFiles, ...contentFiles]));
    }

    private getArgs(moduleId: number, courseId: number, userId?: number): ContentArguments {
        // Shared by download and invalidation so that the keys agree: module 42 in course 5 for
        // user 7 gives `{ courseid: 5, cmid: 42, userid: 7 }`.
        return { courseid: courseId, cmid: moduleId, userid: userId };
    }
}
