/*
 * Shows a plug-in's entry for a user and opens its page. Both checks wait, through
 * `getRestriction`, for an update of the restrictions that is under way, then judge by the latest
 * result. The action passes the same arguments to the path and to the page parameters.
 */
import {
    CoreUserDelegateContext,
    CoreUserDelegateService,
    type ProfileHandler,
    type ProfileHandlerData,
    type ProfileUser,
} from '@core/features/user/services/user-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSitePlugins } from '../../services/siteplugins';
import { CoreSitePluginsRestrictedHandler } from './restricted-handler';

/** An entry on profiles and in the user menu. */
export class CoreSitePluginsUserProfileHandler extends CoreSitePluginsRestrictedHandler implements ProfileHandler {
    readonly type = CoreUserDelegateService.TYPE_NEW_PAGE;
    /** The plug-in's answer can change. */
    readonly cacheEnabled = false;

    /** What is for some courses only shows in them. */
    async isEnabledForContext(context: CoreUserDelegateContext, contextId: number): Promise<boolean> {
        const restriction = await this.getRestriction();

        // Outside a course there is no course to compare with, so a restriction that names
        // `courses` hides the entry there.
        return context === CoreUserDelegateContext.COURSE
            ? CoreSitePlugins.isHandlerEnabledForCourse(contextId, true, restriction)
            : !restriction?.courses;
    }

    async isEnabledForUser({ id }: ProfileUser): Promise<boolean> {
        return CoreSitePlugins.isHandlerEnabledForUser(id, false, await this.getRestriction());
    }

    getDisplayData(): ProfileHandlerData {
        const { displaydata } = this.handlerSchema;

        return {
            title: this.title,
            icon: displaydata?.icon,
            class: displaydata?.class,
            action: async (event, { id }, context, contextId) => {
                event.preventDefault();
                event.stopPropagation();

                // User 7 in course 3 gives `{"userid":7,"courseid":3}` for the hash. Elsewhere
                // `courseid` is undefined, which JSON leaves out, so the hash covers
                // `{"userid":7}` and the path differs.
                const args = {
                    userid: id,
                    courseid: context === CoreUserDelegateContext.COURSE ? contextId : undefined,
                };
                await CoreNavigator.navigateToSitePath(this.getPage(args), { params: this.getPageParams(args) });
            },
        };
    }
}
