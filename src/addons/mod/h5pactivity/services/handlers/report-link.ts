/*
 * Turns a link to an activity's report into a page of the app. The handler offers one action, and
 * only when it runs does findPage look up course and module by the instance number in the link.
 * The site is asked for the user's rights only if the link names neither an attempt nor a person.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { makeSingleton } from '@core/singletons/singletons';

/** Opens links to what people have done in an H5P activity. */
@Injectable({ providedIn: 'root' })
export class AddonModH5PActivityReportLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'AddonModH5PActivityReportLinkHandler';
    override featureName = 'CoreCourseModuleDelegate_AddonModH5PActivity';
    /**
     * The instance number must be there: report.php?userid=3&a=7 matches, report.php?id=7 doesn't.
     */
    override pattern = /\/mod\/h5pactivity\/report\.php.*([&?]a=\d+)/;

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): ContentLinkAction[] {
        const open = async (siteId?: string): Promise<boolean> =>
            CoreNavigator.navigateToSitePath(await findPage(params, siteId), { siteId });

        return [{ action: siteId => CoreDomUtils.tryWhileLoading(() => open(siteId), 'core.course.errorgetmodule') }];
    }
}

export const AddonModH5PActivityReportLinkHandler = makeSingleton(AddonModH5PActivityReportLinkHandlerService);

async function findPage({ a, attemptid, userid }: Record<string, string>, siteId?: string): Promise<string> {
    const [{ CoreCourse }, { AddonModH5PActivity }] = await Promise.all([
        import('@core/features/course/services/course'),
        import('../h5pactivity'),
    ]);
    const { id, course } = await CoreCourse.getModuleBasicInfoByInstance(Number(a), 'h5pactivity', { siteId });
    const path = `mod_h5pactivity/${course}/${id}`;

    // An attempt says more than a person, so it is looked at first: with userid=3 and attemptid=5
    // the page is attemptresults/5.
    if (attemptid) {
        return `${path}/attemptresults/${Number(attemptid)}`;
    }
    if (userid) {
        return `${path}/userattempts/${Number(userid)}`;
    }

    // Without the right to review, the path ends in 0, which getUserAttempts takes for the
    // account's own user.
    const access = await AddonModH5PActivity.getAccessInformation(Number(a), { cmId: id, siteId });

    return access.canreviewattempts ? `${path}/users` : `${path}/userattempts/0`;
}
