/*
 * Leads links to lessons to the matching pages of the app. Three handlers, created once when the
 * module loads, read the ids from the link's parameters and hand them to `open`, which finds the
 * course and navigates. The handler for links with a password stores that password before it opens
 * the lesson. The course and lesson services are imported inside the functions, so they load when
 * a link is followed and not at startup.
 */
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import { CoreContentLinksModuleGradeHandler } from '@core/features/contentlinks/classes/module-grade-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';

const FEATURE = 'CoreCourseModuleDelegate_AddonModLesson';

/** Opens a page of a lesson whose course only the site knows. */
async function open(cmId: number, path: string, params: object, siteId?: string): Promise<void> {
    await CoreDomUtils.tryWhileLoading(async () => {
        const { CoreCourse } = await import('@core/features/course/services/course');
        const options = { siteId, readingStrategy: ReadingStrategy.PREFER_CACHE };
        const { course } = await CoreCourse.getModuleBasicInfo(cmId, options);

        // The path is appended as it is, so it must be empty or begin with a slash: course 7,
        // module 50 and `/user-retake/3` give `mod_lesson/7/50/user-retake/3`.
        await CoreNavigator.navigateToSitePath(`mod_lesson/${course}/${cmId}${path}`, {
            params: { ...params },
            siteId,
        });
    }, 'core.course.errorgetmodule');
}

/** Opens a lesson whose password stands in the link: nobody is asked for it then. */
class LessonPasswordLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonModLessonIndexLinkHandler';
    override featureName = FEATURE;
    /**
     * The lookahead finds the password anywhere behind `view.php`, so it may stand before or after
     * the id. The one captured group is the id with its number, such as `?id=50`.
     */
    override pattern = /\/mod\/lesson\/view\.php(?=.*[&?]userpassword=).*([&?]id=\d+)/;

    // Before the one for all links to lessons.
    override priority = 10;

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): ContentLinkAction[] {
        return [
            {
                action: async siteId => {
                    // Storing comes first, so that the password is there when the lesson opens. If
                    // it fails, the lesson opens all the same.
                    await ignoreErrors(storePassword(Number(params.id), params.userpassword, siteId));
                    await open(Number(params.id), '', {}, siteId);
                },
            },
        ];
    }
}

/** Opens what people have done in a lesson, or what one of them has. */
class LessonReportLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonModLessonReportLinkHandler';
    override featureName = FEATURE;
    override pattern = /\/mod\/lesson\/report\.php.*([&?]id=\d+)/;

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): ContentLinkAction[] {
        // `try` is a reserved word and can't name a variable, hence `retake`.
        const { action, group, id, userid, try: retake } = params;

        return [
            {
                // Details of one person need both the action and a user; any other link leads to
                // the reports of the group, or of group 0 if none is named. The parameters are
                // strings, so `try=0` is truthy and the first attempt isn't lost.
                action: siteId =>
                    action === 'reportdetail' && userid
                        ? open(
                              Number(id),
                              `/user-retake/${Number(userid)}`,
                              retake ? { retake: Number(retake) } : {},
                              siteId,
                          )
                        : open(Number(id), '', { action: 'report', group: Number(group ?? 0) }, siteId),
            },
        ];
    }
}

/** Teachers come to what the person has done. */
class LessonGradeLinkHandler extends CoreContentLinksModuleGradeHandler {
    /**
     * The course id that is handed in goes unused, as `open` looks it up from the module.
     */
    protected override goToReview(
        _url: string,
        { id, userid }: Record<string, string>,
        _courseId: number | undefined,
        siteId: string,
    ): Promise<void> {
        return open(Number(id), `/user-retake/${Number(userid)}`, {}, siteId);
    }
}

export const AddonModLessonIndexLinkHandler = new LessonPasswordLinkHandler();
export const AddonModLessonReportLinkHandler = new LessonReportLinkHandler();
export const AddonModLessonGradeLinkHandler = Object.assign(new LessonGradeLinkHandler('AddonModLesson', 'lesson'), {
    name: 'AddonModLessonGradeLinkHandler',
});

async function storePassword(cmId: number, password: string, siteId?: string): Promise<void> {
    const [{ CoreCourse }, { AddonModLesson }] = await Promise.all([
        import('@core/features/course/services/course'),
        import('../lesson'),
    ]);
    // The link names the course module, while passwords are kept by the lesson's own id, which has
    // to be looked up first.
    const options = { siteId, readingStrategy: ReadingStrategy.PREFER_CACHE };
    const { instance } = await CoreCourse.getModuleBasicInfo(cmId, options);

    await AddonModLesson.storePassword(instance, password, siteId);
    // Comes after the storing has succeeded; if that rejects, nobody is told of a password.
    CoreEvents.trigger('addon_mod_lesson_password_known', { lessonId: instance }, siteId);
}
