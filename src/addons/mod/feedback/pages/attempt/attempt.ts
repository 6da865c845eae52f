/*
 * Shows the answers of one attempt, found by the ids in the route. `loader` reads the feedback
 * first, because its id is needed for the attempt and the questions, and then puts the result on
 * the page in one step. The questions serve to tell which answers come from choices that a teacher
 * wrote; the attempt can be shown without them.
 */
import { Component, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreNavigator } from '@core/services/navigator';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModFeedback } from '../../services/feedback';
import { AddonModFeedbackHelper } from '../../services/feedback-helper';
import { isMultichoice } from '../../services/pages';
import type { FeedbackAttempt } from '../../services/types';

/** What one person has answered. */
@Component({
    selector: 'page-addon-mod-feedback-attempt',
    imports: [
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './attempt.html',
    styles: '.answer { color: var(--core-text); overflow-wrap: anywhere; } span { white-space: pre-line; }',
})
export class AddonModFeedbackAttemptPage {
    /**
     * Undefined until the first load has succeeded.
     */
    attempt?: FeedbackAttempt;

    /** Questions whose answers are the teacher's words, which may have markup. */
    protected chosen = new Set<number>();

    protected readonly loader = new CoreLoader({
        read: async () => {
            const { attemptId, cmId, courseId, groupId } = this;
            const feedback = await AddonModFeedback.getFeedback(courseId, cmId);
            // Both are asked for at the same time. A failing `getAttempt` fails the load, but a
            // failing `getItems` is ignored.
            const [found, items] = await Promise.all([
                AddonModFeedback.getAttempt(feedback.id, attemptId, { cmId, groupId }),
                ignoreErrors(AddonModFeedback.getItems(feedback.id, { cmId })),
            ]);
            // Without a user id there is nobody whose picture could be added, so the attempt stays
            // as it is.
            const [attempt] = found.userid ? await AddonModFeedbackHelper.addImageProfile([found]) : [found];

            return () => {
                this.attempt = attempt;
                // If the questions couldn't be read, this is `new Set(undefined)`, an empty set:
                // no answer then counts as having markup.
                this.chosen = new Set(items?.items.filter(isMultichoice).map(({ id }) => id));
            };
        },
        forget: async () => {
            // The stored responses go by the feedback's own id, which isn't the `cmId` of the
            // route.
            const { id } = await AddonModFeedback.getFeedback(this.courseId, this.cmId);
            await AddonModFeedback.invalidateResponsesAnalysisData(id);
        },
    });

    /**
     * Has to stand before the ids below, as fields are set in order and they read it. The loader
     * above can use them all the same, because its functions run later.
     */
    private readonly route = inject(ActivatedRoute);
    protected readonly cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route: this.route });
    protected readonly courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route: this.route });
    private readonly attemptId = CoreNavigator.getRequiredRouteNumberParam('attemptId', { route: this.route });

    /** Of the list that the user came from: a teacher may see the responses of single groups only. */
    private readonly groupId = CoreNavigator.getRouteNumberParam('group', { route: this.route });
}
