import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import type { ContentLinkAction } from '../services/contentlinks-delegate';
import { CoreContentLinksHandlerBase } from './base-handler';

/** Opens the user's own grade in an activity, among those of the course, or somebody else's result where the app can review it. */
export class CoreContentLinksModuleGradeHandler extends CoreContentLinksHandlerBase {
    /** Whether the app can show the result of another user. */
    canReview = true;

    /**
     * @param addon Name of the activity type's add-on, by which sites switch it off.
     * @param modName The activity type, such as "assign".
     */
    constructor(
        public addon: string,
        public modName: string,
    ) {
        super();

        this.pattern = new RegExp(`/mod/${modName}/grade.php.*([&?]id=\\d+)`);
        this.featureName = `CoreCourseModuleDelegate_${addon}`;
    }

    override getActions(
        _siteIds: string[],
        url: string,
        params: Record<string, string>,
        courseId?: number,
    ): ContentLinkAction[] | Promise<ContentLinkAction[]> {
        const usedCourseId = Number(courseId || params.courseid || params.cid) || undefined;

        return [
            {
                action: async siteId => {
                    await CoreDomUtils.whileLoading(async () => {
                        const site = await CoreSites.getSite(siteId);
                        const isOwn = !params.userid || Number(params.userid) === site.getUserId();

                        if (isOwn) {
                            await this.goToOwnGrade(parseInt(params.id, 10), usedCourseId, site.getId());
                        } else if (this.canReview) {
                            await this.goToReview(url, params, usedCourseId, site.getId());
                        } else {
                            await site.openInBrowserWithAutoLogin(url);
                        }
                    });
                },
            },
        ];
    }

    private async goToOwnGrade(moduleId: number, courseId: number | undefined, siteId: string): Promise<void> {
        const [{ CoreCourse }, { CoreGradesHelper }] = await Promise.all([
            import('@core/features/course/services/course'),
            import('@core/features/grades/services/grades-helper'),
        ]);

        courseId ??= (await CoreCourse.getModuleBasicInfo(moduleId, { siteId })).course;
        await CoreGradesHelper.goToGrades(courseId, undefined, moduleId, siteId);
    }

    /** Types that can show another user's result replace it. */
    protected async goToReview(
        _url: string,
        params: Record<string, string>,
        courseId: number | undefined,
        siteId: string,
    ): Promise<void> {
        await CoreCourseHelper.navigateToModule(parseInt(params.id, 10), { courseId, siteId });
    }
}
