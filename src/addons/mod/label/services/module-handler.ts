import { Injectable } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreModuleHandlerBase, READING_FEATURES } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler, ModuleDisplayData } from '@core/features/course/services/module-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { makeSingleton } from '@core/singletons/singletons';

/** A text in the course itself. It has no page, so a link to it leads to where it stands. */
@Injectable({ providedIn: 'root' })
export class AddonModLabelModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    readonly name = 'AddonModLabel';
    readonly modName = 'label';
    readonly supportedFeatures = { ...READING_FEATURES, [CoreConstants.FEATURE_NO_VIEW_LINK]: true };

    override getData(module: CourseModuleRecord): ModuleDisplayData {
        return {
            icon: this.getIconSrc(module, module.modicon) as string,
            // The site makes its name of the first words of the text, which is there whole.
            title: module.description ? '' : module.name,
            a11yTitle: '',
            class: 'addon-mod_label-handler',
            showDownloadButton: false,
        };
    }
}

export const AddonModLabelModuleHandler = makeSingleton(AddonModLabelModuleHandlerService);
