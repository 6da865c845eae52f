/*
 * Turns links to quiz reviews into an action that opens them in the app. `pattern` picks the links
 * and `getActions` reads attempt and page from the parsed parameters, while the helper, loaded on
 * the first use, does the rest. The push click handler relies on both members too.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { makeSingleton } from '@core/singletons/singletons';

/** Opens links to the reviews of attempts. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizReviewLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'AddonModQuizReviewLinkHandler';
    override featureName = 'CoreCourseModuleDelegate_AddonModQuiz';
    /**
     * Other parameters may come first, but `attempt` needs a digit: `review.php?page=2&attempt=7`
     * matches, `review.php?page=2` does not.
     */
    override pattern = /\/mod\/quiz\/review\.php.*([&?]attempt=\d+)/;

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): ContentLinkAction[] {
        return [
            {
                action: async siteId => {
                    const { AddonModQuizHelper } = await import('../quiz-helper');
                    // A link without a page passes `undefined`, which stays distinct from page 0.
                    const page = params.page === undefined ? undefined : parseInt(params.page, 10);

                    await AddonModQuizHelper.handleReviewLink(parseInt(params.attempt, 10), page, undefined, siteId);
                },
            },
        ];
    }
}

export const AddonModQuizReviewLinkHandler = makeSingleton(AddonModQuizReviewLinkHandlerService);
