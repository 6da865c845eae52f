import { CoreNavigator } from '@core/services/navigator';
import { Translate } from '@core/singletons/translate';
import type { ContentLinkAction } from '../services/contentlinks-delegate';
import { CoreContentLinksHandlerBase } from './base-handler';

/** Opens the list of a course's activities of one type. */
export class CoreContentLinksModuleListHandler extends CoreContentLinksHandlerBase {
    /** Title of the list; the type's plural name unless given. */
    protected title = '';

    /**
     * @param addon Name of the activity type's add-on, by which sites switch it off.
     * @param modName The activity type, such as "assign".
     */
    constructor(
        public addon: string,
        public modName: string,
    ) {
        super();

        this.pattern = new RegExp(`/mod/${modName}/index.php.*([&?]id=\\d+)`);
        this.featureName = `CoreCourseModuleDelegate_${addon}`;
    }

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): ContentLinkAction[] {
        const key = `addon.mod_${this.modName}.modulenameplural`;
        const plural = Translate.instant(key);
        // What plug-ins bring has no name in the app. The page knows it from the site.
        const title = this.title || (plural === key ? undefined : plural);

        return [
            {
                action: siteId =>
                    CoreNavigator.navigateToSitePath(`course/${params.id}/list-mod-type`, {
                        params: { modName: this.modName, title },
                        siteId,
                    }),
            },
        ];
    }
}
