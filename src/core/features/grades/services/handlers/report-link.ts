/*
 * Takes links to a grade report and opens the grades of their course in the app. The pattern makes
 * sure that the link has an id, which the check and the action both turn into a number. A subclass
 * can replace the name and the pattern alone and keep the rest.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { makeSingleton } from '@core/singletons/singletons';

/** Opens the grades of the course that a link to a grade report names. */
@Injectable({ providedIn: 'root' })
export class CoreGradesReportLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'CoreGradesReportLinkHandler';
    /**
     * The id has to follow a ? or &, so that userid=5 alone doesn't match.
     */
    override pattern = /\/grade\/report\/index\.php.*[?&]id=\d+/;
    override featureName = 'CoreCourseOptionsDelegate_CoreGrades';

    override getActions(_siteIds: string[], _url: string, { id, userid }: Record<string, string>): ContentLinkAction[] {
        return [
            {
                action: async siteId => {
                    const { CoreGradesHelper } = await import('../grades-helper');

                    // A missing userid gives NaN, and "0" gives 0. Both become undefined, which
                    // names nobody in particular.
                    await CoreGradesHelper.goToGrades(Number(id), Number(userid) || undefined, undefined, siteId);
                },
            },
        ];
    }

    override async isEnabled(siteId: string, _url: string, { id }: Record<string, string>): Promise<boolean> {
        const { CoreGrades } = await import('../grades');

        // Who isn't in the course may still see its grades on the site.
        return CoreGrades.isPluginEnabledForCourse(Number(id), siteId).catch(() => false);
    }
}

export const CoreGradesReportLinkHandler = makeSingleton(CoreGradesReportLinkHandlerService);
