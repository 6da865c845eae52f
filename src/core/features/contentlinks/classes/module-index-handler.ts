import type { Params } from '@angular/router';
import type { NavigationOptions } from '@core/services/navigator';
import type { ContentLinkAction } from '../services/contentlinks-delegate';
import { CoreContentLinksHandlerBase } from './base-handler';

/** Opens the activity that a link names. */
export class CoreContentLinksModuleIndexHandler extends CoreContentLinksHandlerBase {
    /** Where the site takes the type's name for the module: the URL activity does. */
    useModNameToGetModule = false;

    /**
     * @param addon Name of the activity type's add-on, by which sites switch it off.
     * @param modName The activity type, such as "assign".
     * @param instanceIdParam The link's parameter with the activity's own id, where it comes instead of the module's.
     */
    constructor(
        public addon: string,
        public modName: string,
        protected instanceIdParam?: string,
    ) {
        super();

        const pattern = instanceIdParam
            ? `/mod/${modName}/view.php.*([&?](${instanceIdParam}|id)=\\d+)`
            : `/mod/${modName}/view.php.*([&?]id=\\d+)`;
        this.pattern = new RegExp(pattern);
        this.featureName = `CoreCourseModuleDelegate_${addon}`;
    }

    /** Parameters for the activity's screen. */
    getPageParams(_url: string, _params: Record<string, string>, _courseId?: number): Params {
        return {};
    }

    getModNavOptions(
        _url: string,
        _params: Record<string, string>,
        _siteId: string,
        _courseId?: number,
    ): NavigationOptions {
        return {};
    }

    override getActions(
        _siteIds: string[],
        url: string,
        params: Record<string, string>,
        courseId?: number,
    ): ContentLinkAction[] | Promise<ContentLinkAction[]> {
        const usedCourseId = Number(courseId || params.courseid || params.cid) || undefined;
        const getOptions = (siteId = ''): object => {
            const options = this.getModNavOptions(url, params, siteId, usedCourseId);
            const pageParams = { ...options.params, ...this.getPageParams(url, params, usedCourseId) };

            return { siteId, courseId: usedCourseId, modNavOptions: { ...options, params: pageParams } };
        };

        if (this.instanceIdParam && params[this.instanceIdParam] !== undefined) {
            const instanceId = parseInt(params[this.instanceIdParam], 10);

            return [
                {
                    action: async siteId => {
                        const { CoreCourseHelper } = await import('@core/features/course/services/course-helper');

                        await CoreCourseHelper.navigateToModuleByInstance(instanceId, this.modName, {
                            ...getOptions(siteId),
                            useModNameToGetModule: this.useModNameToGetModule,
                        });
                    },
                },
            ];
        }

        return [
            {
                action: async siteId => {
                    const { CoreCourseHelper } = await import('@core/features/course/services/course-helper');

                    await CoreCourseHelper.navigateToModule(parseInt(params.id, 10), {
                        ...getOptions(siteId),
                        modName: this.useModNameToGetModule ? this.modName : undefined,
                    });
                },
            },
        ];
    }
}
