import { Injectable, type Type } from '@angular/core';
import { CoreModuleHandlerBase, READING_FEATURES } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler, ModuleDisplayData } from '@core/features/course/services/module-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { makeSingleton } from '@core/singletons/singletons';

/** What a site adds to the description of a folder that it shows in the course itself. */
const SITE_CONTROLS = '.foldertree, .folderbuttons, .tertiary-navigation';

@Injectable({ providedIn: 'root' })
export class AddonModFolderModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_folder';

    readonly name = 'AddonModFolder';
    readonly modName = 'folder';
    protected override readonly pageName = AddonModFolderModuleHandlerService.PAGE_NAME;

    readonly supportedFeatures = READING_FEATURES;

    override async getData(module: CourseModuleRecord): Promise<ModuleDisplayData> {
        if (module.description) {
            const description = CoreDomUtils.convertToElement(module.description);

            description.querySelectorAll(SITE_CONTROLS).forEach(element => element.remove());
            module.description = description.innerHTML;
        }

        return {
            ...(await super.getData(module)),
            // Such a folder has no page on the site. Here it has one.
            action: (_, opened, courseId, options = {}) =>
                CoreNavigator.navigateToSitePath(`${this.pageName}/${courseId}/${opened.id}`, {
                    ...options,
                    params: { ...options.params, module: opened },
                }).then(() => undefined),
        };
    }

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModFolderIndexComponent;
    }
}

export const AddonModFolderModuleHandler = makeSingleton(AddonModFolderModuleHandlerService);
