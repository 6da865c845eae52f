/*
 * Describes a resource to the course page: its icon, a badge with type and size, and a button that
 * opens the file directly. `getData` builds that description and returns it before the badge is
 * known; the badge and the button's visibility are written into the same object later. Type and
 * size come from `contentsinfo` where the site sends it, otherwise from the list of files. The
 * helper decides what counts as a page in a frame, and such resources don't get the button.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreModuleHandlerBase, READING_FEATURES } from '@core/features/course/classes/module-base-handler';
import { CoreCourse } from '@core/features/course/services/course';
import type { ActivityTypeHandler, ModuleDisplayData } from '@core/features/course/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModResource } from '../resource';
import { AddonModResourceHelper } from '../resource-helper';

@Injectable({ providedIn: 'root' })
export class AddonModResourceModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_resource';

    readonly name = 'AddonModResource';
    readonly modName = 'resource';
    protected override readonly pageName = AddonModResourceModuleHandlerService.PAGE_NAME;

    readonly supportedFeatures = READING_FEATURES;

    override isEnabled(): Promise<boolean> {
        return AddonModResource.isPluginEnabled();
    }

    override async getData(
        module: CourseModuleRecord,
        courseId: number,
        sectionId?: number,
        forCoursePage?: boolean,
    ): Promise<ModuleDisplayData> {
        const isOpenWithPicker = CoreFileHelper.defaultIsOpenWithPicker();
        const data = await super.getData(module, courseId, sectionId, forCoursePage);
        // Hidden until `updateStatus` reports a finished download. The closure below changes this
        // very object, so it must not be copied into `data.buttons`.
        const button = {
            hidden: true,
            icon: isOpenWithPicker ? 'fas-share-from-square' : 'fas-file',
            label: isOpenWithPicker ? 'core.openwith' : 'addon.mod_resource.openthefile',
            // The status is asked again at the moment of the tap, since the file may have been
            // deleted or become outdated after the button appeared. Neither call is awaited:
            // opening shows its own errors, and a failure to store the view is dropped.
            action: async (_: Event, opened: CourseModuleRecord, openedCourseId: number) => {
                if (!(await this.hideOpenButton(opened))) {
                    void AddonModResourceHelper.openModuleFile(opened, openedCourseId);
                    void ignoreErrors(CoreCourse.storeModuleViewed(openedCourseId, opened.id));
                }
            },
        };

        data.buttons = [button];
        // The same condition as in `hideOpenButton`, for a status that is already known. Change
        // both together, or the button shows and does nothing.
        data.updateStatus = status => {
            button.hidden = status !== CoreConstants.DOWNLOADED || AddonModResourceHelper.isDisplayedInIframe(module);
        };
        // Not awaited, so the badge doesn't hold up the course page. If it fails, the module just
        // has no badge.
        void ignoreErrors(this.getResourceData(module, courseId, data).then(badge => (data.extraBadge = badge)));
        // The icon is awaited, because it is part of the first drawing. The one from the base
        // class stays if none is found.
        data.icon = (await ignoreErrors(this.getIconSrc(module))) ?? data.icon;

        return data;
    }

    /** Files that aren't on the device, and pages, open on the resource's own screen. */
    async hideOpenButton(module: CourseModuleRecord): Promise<boolean> {
        // Without `contentsinfo` only the file's name tells whether it is a page, so the list of
        // files has to be there before the check below.
        if (!module.contentsinfo) {
            await CoreCourse.loadModuleContents(module, undefined, undefined, false, false, undefined, module.modname);
        }

        const status = await CoreCourseModulePrefetchDelegate.getModuleStatus(module, module.course);

        return status !== CoreConstants.DOWNLOADED || AddonModResourceHelper.isDisplayedInIframe(module);
    }

    /** What kind of file it is, and how big. */
    async getResourceData(
        { contentsinfo, contents }: CourseModuleRecord,
        _courseId: number,
        _handlerData: ModuleDisplayData,
    ): Promise<string | undefined> {
        // Without a total from the site the files are added up: 1000 and 500 bytes give 1500. With
        // neither source the size stays undefined.
        const size = contentsinfo?.filessize ?? contents?.reduce((sum, { filesize }) => sum + filesize, 0);
        const extension = contentsinfo
            ? CoreMimetypeUtils.getExtension(contentsinfo.mimetypes[0])
            : contents?.length
              ? CoreMimetypeUtils.getFileExtension(contents[0].filename)
              : undefined;

        // Missing parts are left out, and so is a size of 0: `pdf` with 0 bytes gives just `PDF`.
        // With no part left the result is undefined rather than an empty badge.
        return (
            [extension?.toUpperCase(), size && CoreTextUtils.bytesToSize(size, 0)].filter(Boolean).join(' ') ||
            undefined
        );
    }

    override async getIconSrc(module?: CourseModuleRecord): Promise<string | undefined> {
        if (!module) {
            return undefined;
        }
        // From 4.0 on the file's type has no say in the icon. Older sites get the icon of the type
        // as a third argument.
        if (CoreSites.getCurrentSite()?.isVersionGreaterEqualThan('4.0')) {
            return CoreCourse.getModuleIconSrc(module.modname, module.modicon);
        }

        const [mimetype] = module.contentsinfo?.mimetypes ?? [];
        const [file] = module.contents ?? [];
        const icon = module.contentsinfo
            ? mimetype && CoreMimetypeUtils.getMimetypeIcon(mimetype)
            : file && CoreMimetypeUtils.getFileIcon(file.filename || '');

        return CoreCourse.getModuleIconSrc(module.modname, module.modicon, icon || undefined);
    }

    /**
     * True also when no icon is known. The module's own icon wins over `modicon`.
     */
    async iconIsShape(module?: CourseModuleRecord, modicon?: string): Promise<boolean> {
        return !(module?.modicon ?? modicon)?.startsWith('assets/img/files/');
    }

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModResourceIndexComponent;
    }
}

export const AddonModResourceModuleHandler = makeSingleton(AddonModResourceModuleHandlerService);
