/*
 * Turns links to a package into actions of the app: one handler for grades and one for the player.
 * The player's handler adapts the parameters of the link for its base class and passes the part,
 * organization and mode on as navigation parameters.
 */
import { CoreContentLinksModuleGradeHandler } from '@core/features/contentlinks/classes/module-grade-handler';
import { CoreContentLinksModuleIndexHandler } from '@core/features/contentlinks/classes/module-index-handler';
import type { NavigationOptions } from '@core/services/navigator';

/** Grades are among those of the course. Those of others are for the browser. */
export const AddonModScormGradeLinkHandler = Object.assign(
    new CoreContentLinksModuleGradeHandler('AddonModScorm', 'scorm'),
    { name: 'AddonModScormGradeLinkHandler', canReview: false },
);

/** Opens a package at the part that a link names. */
class ScormPlayerLinkHandler extends CoreContentLinksModuleIndexHandler {
    override name = 'AddonModScormPlayerLinkHandler';
    /**
     * Needs a number for a or cm anywhere in the query: scoid=3&cm=12 matches, scoid=3 alone
     * doesn't.
     */
    override pattern = /\/mod\/scorm\/player\.php.*[&?](a|cm)=\d+/;

    constructor() {
        super('AddonModScorm', 'scorm', 'a');
    }

    override getActions(
        siteIds: string[],
        url: string,
        params: Record<string, string>,
        courseId?: number,
    ): ReturnType<CoreContentLinksModuleIndexHandler['getActions']> {
        // Player links carry the course module as cm, and the base class is given it as id. A link
        // that only has a leaves id undefined.
        return super.getActions(siteIds, url, { ...params, id: params.cm }, courseId);
    }

    override getModNavOptions(
        _url: string,
        { scoid, currentorg, mode, newattempt }: Record<string, string>,
    ): NavigationOptions {
        // newAttempt is true for 'on' and otherwise undefined, so it is never passed as false.
        return {
            params: {
                autoPlay: true,
                scoId: scoid,
                organizationId: currentorg,
                mode,
                newAttempt: newattempt === 'on' || undefined,
            },
        };
    }
}

export const AddonModScormPlayerLinkHandler = new ScormPlayerLinkHandler();
