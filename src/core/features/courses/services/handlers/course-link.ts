/*
 * Turns links to a course or to its enrolment page into navigation within the app. The address is
 * matched first, then the front page is checked against the settings of the site, and the action
 * finally decides between front page, course and summary. That decision needs the site and the
 * user's enrolment, so it is made on opening and not when the actions are listed.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreSiteHomeHomeHandlerService } from '@core/features/sitehome/services/handlers/sitehome-home';
import { CoreSiteHome } from '@core/features/sitehome/services/sitehome';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { makeSingleton } from '@core/singletons/singletons';

/** Opens the course that a link names, or what the site tells about it to those who are not in it. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesCourseLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'CoreCoursesCourseLinkHandler';
    /**
     * The id may stand anywhere in the query, but needs ? or & right before it, so a parameter
     * like categoryid doesn't count.
     */
    override pattern = /\/((course\/view|enrol\/index)\.php).*[?&]id=\d+/;

    override getActions(_siteIds: string[], url: string, params: Record<string, string>): ContentLinkAction[] {
        return [
            {
                // The parameters are strings, so section "0" is truthy and is kept as 0. Missing
                // or empty ones become undefined.
                action: siteId =>
                    this.openCourse(Number(params.id), siteId, url.includes('/enrol/'), {
                        sectionId: params.sectionid ? Number(params.sectionid) : undefined,
                        sectionNumber: params.section ? Number(params.section) : undefined,
                    }),
            },
        ];
    }

    /** The front page is a course, too, and sites can switch it off. */
    override async isEnabled(siteId: string, _url: string, { id }: Record<string, string>): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);

        // Courses other than the front page pass whatever the settings are.
        return Number(id) !== site.getSiteHomeId() || !CoreSiteHome.isDisabledInSite(site);
    }

    private async openCourse(
        courseId: number,
        siteId = CoreSites.getCurrentSiteId(),
        isAboutEnrolment: boolean,
        params: { sectionId?: number; sectionNumber?: number },
    ): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading();

        try {
            // The front page has a page of its own in the app, so it is dealt with before the
            // course is looked up.
            if (courseId === (await CoreSites.getSite(siteId)).getSiteHomeId()) {
                await CoreNavigator.navigateToSitePath(CoreSiteHomeHomeHandlerService.PAGE_NAME, { siteId });

                return;
            }

            const { CoreCourseHelper } = await import('@core/features/course/services/course-helper');
            const { enrolled, course } = await CoreCourseHelper.getCourse(courseId, siteId);
            // People who are enrolled get in through either kind of link. Others get in through a
            // course link only, if they have access. That question is put without a site id, so it
            // is asked for the current site alone. An enrolment link to course 5 leads somebody
            // who isn't in it to course/5/summary.
            const canEnter =
                enrolled ||
                (!isAboutEnrolment &&
                    CoreSites.isCurrentSite(siteId) &&
                    (await CoreCourseHelper.userHasAccessToCourse(courseId)));

            if (canEnter) {
                await CoreCourseHelper.openCourse(course, { params, siteId });
            } else {
                await CoreNavigator.navigateToSitePath(`course/${courseId}/summary`, { params: { course }, siteId });
            }
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.courses.errorloadcourses', true);
        } finally {
            // Runs after the early return for the front page, too, so the loading message goes
            // away on every path.
            void modal.dismiss();
        }
    }
}

export const CoreCoursesCourseLinkHandler = makeSingleton(CoreCoursesCourseLinkHandlerService);
