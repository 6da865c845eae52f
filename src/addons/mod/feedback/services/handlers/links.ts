import type { Params } from '@angular/router';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';

/** Opens a page of a feedback form that a link of the site leads to. */
class FeedbackLinkHandler extends CoreContentLinksHandlerBase {
    override featureName = 'CoreCourseModuleDelegate_AddonModFeedback';

    /**
     * @param script The site's script, such as "analysis".
     * @param path Where it is in the app, behind the activity's own path.
     */
    constructor(
        name: string,
        script: string,
        private readonly path: string,
        private readonly getParams: (params: Record<string, string>) => Params = () => ({}),
    ) {
        super();

        this.name = name;
        this.pattern = new RegExp(`/mod/feedback/${script}\\.php.*([&?]id=\\d+)`);
    }

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): ContentLinkAction[] {
        return [{ action: siteId => this.open(params, siteId) }];
    }

    protected async open(params: Record<string, string>, siteId?: string): Promise<void> {
        await CoreDomUtils.tryWhileLoading(async () => {
            const cmId = Number(params.id);
            const readingStrategy = ReadingStrategy.PREFER_CACHE;
            const { course } = await CoreCourse.getModuleBasicInfo(cmId, { siteId, readingStrategy });

            await CoreNavigator.navigateToSitePath(`mod_feedback/${course}/${cmId}${this.path}`, {
                params: this.getParams(params),
                siteId,
            });
        }, 'core.course.errorgetmodule');
    }
}

/** All responses, or the one that the link names. */
class FeedbackEntriesLinkHandler extends FeedbackLinkHandler {
    protected override async open(params: Record<string, string>, siteId?: string): Promise<void> {
        const { AddonModFeedbackHelper } = await import('../feedback-helper');

        await AddonModFeedbackHelper.handleShowEntriesLink(params, siteId);
    }
}

export const AddonModFeedbackAnalysisLinkHandler = new FeedbackLinkHandler(
    'AddonModFeedbackAnalysisLinkHandler',
    'analysis',
    '',
    () => ({ tab: 'analysis' }),
);

export const AddonModFeedbackCompleteLinkHandler = new FeedbackLinkHandler(
    'AddonModFeedbackCompleteLinkHandler',
    'complete',
    '/form',
    ({ gopage }) => ({ page: gopage === undefined ? undefined : Number(gopage) }),
);

export const AddonModFeedbackPrintLinkHandler = new FeedbackLinkHandler(
    'AddonModFeedbackPrintLinkHandler',
    'print',
    '/form',
    () => ({ preview: true }),
);

export const AddonModFeedbackShowEntriesLinkHandler = new FeedbackEntriesLinkHandler(
    'AddonModFeedbackShowEntriesLinkHandler',
    'show_entries',
    '/attempts',
);

export const AddonModFeedbackShowNonRespondentsLinkHandler = new FeedbackLinkHandler(
    'AddonModFeedbackShowNonRespondentsLinkHandler',
    'show_nonrespondents',
    '/nonrespondents',
);
