/*
 * Describes external tools to the course pages: which features they support, how their entry and
 * icon look, and which component shows them. The button in the entry launches a tool directly,
 * without going through the activity's page. Launch code and main component are imported at the
 * moment of use, so listing a course doesn't load them.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreModuleHandlerBase } from '@core/features/course/classes/module-base-handler';
import { CoreCourse } from '@core/features/course/services/course';
import type { ActivityTypeHandler, ModuleDisplayData } from '@core/features/course/services/module-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';

@Injectable({ providedIn: 'root' })
export class AddonModLtiModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    /**
     * Static, so the route can be registered under it without an instance. `pageName` takes the
     * same value, which keeps route and handler in step.
     */
    static readonly PAGE_NAME = 'mod_lti';

    readonly name = 'AddonModLti';
    readonly modName = 'lti';
    protected override readonly pageName = AddonModLtiModuleHandlerService.PAGE_NAME;

    readonly supportedFeatures = {
        [CoreConstants.FEATURE_GROUPS]: false,
        [CoreConstants.FEATURE_GROUPINGS]: false,
        [CoreConstants.FEATURE_MOD_INTRO]: true,
        [CoreConstants.FEATURE_COMPLETION_TRACKS_VIEWS]: true,
        [CoreConstants.FEATURE_GRADE_HAS_GRADE]: true,
        [CoreConstants.FEATURE_GRADE_OUTCOMES]: true,
        [CoreConstants.FEATURE_BACKUP_ORVELA2]: true,
        [CoreConstants.FEATURE_SHOW_DESCRIPTION]: true,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_CONTENT,
    };

    override async getData(module: CourseModuleRecord): Promise<ModuleDisplayData> {
        // The base data is spread first, so that the fields below replace its own.
        return {
            ...(await super.getData(module)),
            showDownloadButton: false,
            buttons: [
                {
                    icon: 'fas-up-right-from-square',
                    label: Translate.instant('addon.mod_lti.launchactivity'),
                    action: async (_, launched, courseId) => {
                        const { AddonModLtiHelper } = await import('../lti-helper');

                        // Not awaited, and a failure is dropped: noting the visit must neither
                        // delay nor stop the launch. It starts before the launch, so it happens
                        // even if that fails.
                        void ignoreErrors(CoreCourse.storeModuleViewed(courseId, launched.id));
                        await AddonModLtiHelper.getDataAndLaunch(courseId, launched);
                    },
                },
            ],
        };
    }

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModLtiIndexComponent;
    }

    /** Tools can have icons of their own. */
    override getIconSrc(module?: CourseModuleRecord, modicon?: string): string {
        // With `||` an empty icon is passed over like a missing one, down to the default of the
        // type.
        return module?.modicon || modicon || CoreCourse.getModuleIconSrc(this.modName);
    }

    iconIsShape(module?: CourseModuleRecord, modicon?: string): boolean {
        const icon = module?.modicon || modicon;

        // The site is looked up only when there is an icon to compare with its address.
        return !icon || icon.startsWith(CoreSites.getRequiredCurrentSite().getURL());
    }
}

export const AddonModLtiModuleHandler = makeSingleton(AddonModLtiModuleHandlerService);
