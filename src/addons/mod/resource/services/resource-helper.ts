/*
 * Answers how a resource's main file can be shown and prepares it for that. `isDisplayedInIframe`
 * and `isDisplayedEmbedded` judge by type alone or by type and display setting; `getIframeSrc` and
 * `getEmbeddedHtml` then supply the address or the markup, and `openModuleFile` hands the file
 * over to be opened. The main file is the first in the module's list throughout. The two checks
 * read the module as it is and load nothing, so callers must see to it that `contentsinfo` or
 * `contents` is there.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreConstants } from '@core/constants';
import { CoreCourse } from '@core/features/course/services/course';
import type { CourseModuleRecord, ModuleContentFile } from '@core/features/course/services/types';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreFile } from '@core/services/file';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { getPlainName } from '@core/services/utils/text/plain-name';
import type { OpenFileOptions } from '@core/services/utils/utils/files';
import { CorePath } from '@core/singletons/path';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModResource, AddonModResourceProvider } from './resource';

/**
 * Types that need a frame, because they can refer to other files beside them.
 */
const PAGE_TYPES = ['text/html', 'application/xhtml+xml'];

/** Decides how a resource's main file is shown, and shows it. */
@Injectable({ providedIn: 'root' })
export class AddonModResourceHelperProvider {
    /** The file as part of the page: a picture, a film or a sound. */
    async getEmbeddedHtml(module: CourseModuleRecord): Promise<string> {
        const { CoreCourseHelper } = await import('@core/features/course/services/course-helper');
        // The download comes first, since the markup is built around the path it returns.
        const { path } = await CoreCourseHelper.downloadModuleWithMainFileIfNeeded(
            module,
            module.course,
            AddonModResourceProvider.COMPONENT,
            module.id,
            await this.getContents(module),
        );
        const [file] = await this.getContents(module);

        return CoreMimetypeUtils.getEmbeddedHtml(file, path, await getPlainName(module.name));
    }

    /** Where a frame finds the file, with what belongs to it beside it. */
    async getIframeSrc(module: CourseModuleRecord): Promise<string> {
        // Takes the list as it stands. A module whose files haven't been loaded fails here just
        // like one without files.
        const mainFile = module.contents?.[0];
        if (!mainFile || !module.url) {
            throw new CoreError('No contents available in module');
        }

        const { filename, filepath, fileurl } = mainFile;
        const site = CoreSites.getRequiredCurrentSite();

        try {
            const folder = await CoreFilepool.getPackageDirUrlByUrl(site.getId(), module.url);
            // `filepath` begins and ends with a slash: `/a b/` and `mud #1.html` give `a b/mud
            // #1.html`. Each part is then encoded by itself, which keeps the slashes:
            // `a%20b/mud%20%231.html`.
            const path = filepath === '/' ? filename : filepath.substring(1) + filename;

            return CorePath.concatenatePaths(folder, path.split('/').map(encodeURIComponent).join('/'));
        } catch (error) {
            // No folder means no download yet. Online the frame can load the file from the site;
            // offline the first error is passed on.
            if (CoreNetwork.isOnline() && fileurl) {
                return site.checkAndFixPluginfileURL(fileurl);
            }

            throw error;
        }
    }

    isDisplayedEmbedded(module: CourseModuleRecord, display?: number | string): boolean {
        const site = CoreSites.getCurrentSite();
        // Compared as text, because the setting arrives as a number or a string. A missing setting
        // becomes `undefined` and matches neither value.
        const isShown = [CoreConstants.RESOURCELIB_DISPLAY_EMBED, CoreConstants.RESOURCELIB_DISPLAY_AUTO].some(
            value => String(value) === String(display),
        );

        // Sites before 3.7 don't get Nextcloud files embedded. Without a current site this part of
        // the check is skipped.
        if (
            !CoreFile.isAvailable() ||
            !isShown ||
            (site && !site.isVersionGreaterEqualThan('3.7') && this.isNextcloudFile(module))
        ) {
            return false;
        }

        // The site's type wins over the file's name. With neither there is no extension, and the
        // file isn't embedded.
        const extension = module.contentsinfo
            ? CoreMimetypeUtils.getExtension(module.contentsinfo.mimetypes[0])
            : module.contents?.length
              ? CoreMimetypeUtils.getFileExtension(module.contents[0].filename)
              : undefined;

        return !!extension && CoreMimetypeUtils.canBeEmbedded(extension);
    }

    isDisplayedInIframe(module: CourseModuleRecord): boolean {
        if (!CoreFile.isAvailable()) {
            return false;
        }

        // Same order of sources as for embedding. The display setting isn't asked, so a page goes
        // into a frame even when it is set to open elsewhere.
        const mimetype = module.contentsinfo
            ? module.contentsinfo.mimetypes[0]
            : module.contents?.length
              ? CoreMimetypeUtils.getMimeType(CoreMimetypeUtils.getFileExtension(module.contents[0].filename))
              : undefined;

        return !!mimetype && PAGE_TYPES.includes(mimetype);
    }

    /**
     * A module without files is an error here and not a plain false, so callers can't take it for
     * a file that merely stays on the site.
     */
    async isMainFileDownloadable(module: CourseModuleRecord, siteId?: string): Promise<boolean> {
        const [mainFile] = await this.getContents(module, siteId);
        if (!mainFile) {
            throw new CoreError(Translate.instant('core.filenotfound'));
        }

        return CoreFilepool.isFileDownloadable(
            siteId ?? CoreSites.getCurrentSiteId(),
            mainFile.fileurl ?? '',
            CoreFileHelper.getFileTimemodified(mainFile),
        );
    }

    /**
     * Where `contentsinfo` exists it decides alone, even if it names no repository; the first file
     * is looked at only without it.
     */
    isNextcloudFile({ contentsinfo, contents }: CourseModuleRecord): boolean {
        return (contentsinfo ?? contents?.[0])?.repositorytype === 'nextcloud';
    }

    /** Opens the main file, after downloading it where that is needed. Shows what goes wrong. */
    async openModuleFile(module: CourseModuleRecord, courseId: number, options: OpenFileOptions = {}): Promise<void> {
        // Covers the download and the opening. The logging at the end is started without waiting,
        // so its failure neither shows a message nor keeps the loading sign up.
        await CoreDomUtils.tryWhileLoading(async () => {
            const { CoreCourseHelper } = await import('@core/features/course/services/course-helper');
            await CoreCourseHelper.downloadModuleAndOpenFile(
                module,
                courseId,
                AddonModResourceProvider.COMPONENT,
                module.id,
                // Courses list their modules without files.
                await this.getContents(module),
                undefined,
                options,
            );
            // On a bad connection this takes long, and the file is open.
            void ignoreErrors(this.logView(module, courseId));
        }, 'addon.mod_resource.errorwhileloadingthecontent');
    }

    private getContents(module: CourseModuleRecord, siteId?: string): Promise<ModuleContentFile[]> {
        return CoreCourse.getModuleContents(module, undefined, undefined, false, false, siteId, 'resource');
    }

    private async logView(module: CourseModuleRecord, courseId: number): Promise<void> {
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_resource_view_resource',
            name: module.name,
            data: { id: module.instance, category: 'resource' },
            url: `/mod/resource/view.php?id=${module.id}`,
        });
        // Completion is checked only after the site has noted the view, since the view can be what
        // completes the module. If logging fails, the check is left out.
        await AddonModResource.logView(module.instance ?? 0);
        CoreCourse.checkModuleCompletion(courseId, module.completiondata);
    }
}

export const AddonModResourceHelper = makeSingleton(AddonModResourceHelperProvider);
