/*
 * Shows what came of one attempt and how each answer was judged. The loader's read gets the
 * activity first, because the attempt is asked for by its id, and then the profile if the attempt
 * is somebody else's. The function it returns stores all of this in one go. logView and the
 * getters work from those stored fields, and the getters also cope with an attempt that isn't
 * there yet.
 */
import { type AfterViewInit, Component, inject, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { UserSummary } from '@core/features/user/services/types';
import { CoreUser } from '@core/features/user/services/user';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreTime } from '@core/singletons/time';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModH5PActivity } from '../../services/h5pactivity';
import type { H5PActivityAnswer, H5PActivityAttemptResults } from '../../services/types';

/** What the site says of an answer beside its words: an icon, and a text for it. */
const MARKS = {
    correct: ['fas-check', 'addon.mod_h5pactivity.answer_correct'],
    incorrect: ['fas-xmark', 'addon.mod_h5pactivity.answer_incorrect'],
    pass: ['fas-check', 'addon.mod_h5pactivity.answer_pass'],
    fail: ['fas-xmark', 'addon.mod_h5pactivity.answer_fail'],
    checked: ['fas-circle-check', 'addon.mod_h5pactivity.answer_checked'],
} as const;

/** One attempt, question by question. */
@Component({
    selector: 'page-addon-mod-h5pactivity-attempt-results',
    imports: [
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './attempt-results.html',
    styleUrl: './attempt-results.scss',
})
export class AddonModH5PActivityAttemptResultsPage implements AfterViewInit {
    @ViewChild(IonContent) protected content!: IonContent;

    /**
     * Has to stay above the parameters: fields are set in their order, and the next ones read
     * this.route.
     */
    private readonly route = inject(ActivatedRoute);
    private readonly attemptId = CoreNavigator.getRequiredRouteNumberParam('attemptId', { route: this.route });
    protected readonly courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route: this.route });
    protected readonly cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route: this.route });

    /** Somebody else, whose attempt it is. */
    protected user?: UserSummary;
    protected attempt?: H5PActivityAttemptResults;
    /**
     * 0 until the function from read has run. logView needs the real id and so has to come after
     * it.
     */
    private activityId = 0;

    protected readonly loader = new CoreLoader({
        read: async () => {
            const { attemptId, cmId, courseId } = this;
            const { id } = await AddonModH5PActivity.getActivity(courseId, cmId);
            const attempt = await AddonModH5PActivity.getAttemptResults(id, attemptId, { cmId });
            // Whose attempt it is only becomes known from the attempt, so the profile can't be
            // asked for at the same time.
            const isOwn = attempt.userid === CoreSites.getRequiredCurrentSite().getUserId();
            // Undefined for one's own attempt and also where the profile can't be read. The
            // results are shown all the same.
            const user = isOwn ? undefined : await ignoreErrors(CoreUser.getProfile(attempt.userid, courseId, true));

            // Storing everything at the end keeps the person, the attempt and the activity from
            // belonging to different loads.
            return () => {
                this.user = user;
                this.attempt = attempt;
                this.activityId = id;
            };
        },
        forget: () => AddonModH5PActivity.invalidateContent(this.cmId, this.courseId),
        // A view that can't be logged must not spoil a page that has loaded well.
        logView: () =>
            ignoreErrors(AddonModH5PActivity.logViewReport(this.activityId, this.attempt?.userid, this.attempt?.id)),
    });

    /** Nothing in it takes the focus, and keys have to scroll it. */
    async ngAfterViewInit(): Promise<void> {
        (await this.content.getScrollElement()).tabIndex = 0;
    }

    protected get duration(): string {
        // A duration of 0 gets the dash as well, just like a missing one.
        return this.attempt?.duration ? CoreTime.formatTime(this.attempt.duration, 3) : '–';
    }

    /** Language key. */
    protected get outcome(): string {
        const { success } = this.attempt ?? {};
        // Null and undefined have to be told apart from false before the plain test. Example: null
        // gives attempt_success_unknown, while false gives attempt_success_fail.
        const name = success === null || success === undefined ? 'unknown' : success ? 'pass' : 'fail';

        return `addon.mod_h5pactivity.attempt_success_${name}`;
    }

    protected getMark(answer: H5PActivityAnswer): { icon: string; text: string } | undefined {
        // The first name in the order of MARKS wins. Example: an answer with both correct and pass
        // set gets the text for correct. If none is set, there is no mark.
        const mark = Object.entries(MARKS).find(([name]) => answer[name as keyof typeof MARKS]);

        // Each entry is a name with its pair, so mark[1] is the pair: the icon, then the language
        // key.
        return mark && { icon: mark[1][0], text: mark[1][1] };
    }
}
