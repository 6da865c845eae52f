/*
 * Shows what one person did in a lesson, with the grade, the time taken and the answers page by
 * page. The loader drives it: `fetchData` finds the student and the attempt, reads the details and
 * returns a function that puts everything on the screen at once. The chosen attempt lives in the
 * loader's `choice`, which the route or `changeRetake` sets and which `fetchData` corrects to the
 * attempt really shown. Logging reads the same choice, so it has to happen after loading.
 */
import { Component, inject, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreUser } from '@core/features/user/services/user';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { LESSON_COMPONENT } from '../../component';
import { round } from '../../judge/grade';
import { AddonModLesson } from '../../services/lesson';
import { AddonModLessonHelper, type LessonReportedAnswer } from '../../services/lesson-helper';
import type { LessonAnswerPage, LessonRecord, LessonStudent, LessonUserRetake } from '../../services/types';

/**
 * An answer page made ready for display by `readPage`, with empty values in place of a missing
 * answer.
 */
interface ReportedPage {
    title: string;
    type: string;
    contents: string;

    /** Not seen, or not answered, in this attempt. */
    isGray: boolean;
    answers: (LessonReportedAnswer & { statistic?: string })[];
    response: string;
    score: string;
}

/** What one person has done in a lesson, attempt by attempt. */
@Component({
    selector: 'page-addon-mod-lesson-user-retake',
    imports: [
        CoreComboboxComponent,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreNoticeComponent,
        CoreUserAvatarComponent,
        FORM_PARTS,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './user-retake.html',
    styleUrl: './user-retake.scss',
})
export class AddonModLessonUserRetakePage implements OnInit {
    protected lesson?: LessonRecord;
    protected student?: LessonStudent;
    /**
     * One entry for each attempt in the student's overview, in the same order.
     */
    protected labels: { retake: number; label: string }[] = [];
    protected retake?: LessonUserRetake;
    protected pages: ReportedPage[] = [];
    /**
     * Empty if the attempt has no grade information, as is `timeTaken`.
     */
    protected grade = '';
    protected timeTaken = '';
    protected readonly component = LESSON_COMPONENT;

    private readonly route = inject(ActivatedRoute);
    protected readonly cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route: this.route });
    protected readonly courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route: this.route });
    /**
     * Without a user in the route, or with 0, people see their own attempts.
     */
    private readonly userId =
        CoreNavigator.getRouteNumberParam('userId', { route: this.route }) || CoreSites.getCurrentSiteUserId();

    protected readonly loader = new CoreLoader<{ retake?: number }>({
        choice: {},
        // The loader passes the current choice; without a `retake` in it the last attempt is read.
        read: ({ retake }) => this.fetchData(retake),
        forget: () => AddonModLesson.invalidateContent(this.cmId, this.courseId),
        errorText: 'addon.mod_lesson.errorloading',
        // Wrapped in a function so that the lesson and the choice are read when the view is
        // logged, not when the loader is made.
        logView: () => this.logView(),
    });

    ngOnInit(): void {
        // A missing parameter replaces the earlier choice with undefined, which leads to the last
        // attempt again.
        this.loader.follow(
            params => (this.loader.choice = { retake: CoreNavigator.getRouteNumberParam('retake', { params }) }),
        );
    }

    protected async changeRetake(retake: number): Promise<void> {
        // Logged only if the loader reports success, so an attempt that couldn't be shown isn't
        // counted as seen.
        if (await this.loader.choose({ retake })) {
            this.logView();
        }
    }

    private async fetchData(wanted?: number): Promise<ShowContent> {
        const { cmId, courseId, userId } = this;
        const lesson = await AddonModLesson.getLesson(courseId, cmId);
        const student = await this.findStudent(lesson);
        if (!student) {
            throw new CoreError(Translate.instant('addon.mod_lesson.cannotfinduser'));
        }

        const { attempts } = student;
        // With attempts 0, 1 and 2, a wish for 1 gives 1, while 7 or no wish gives 2. Attempt 0
        // can be chosen too, because numbers are compared and not tested for being truthy. An
        // empty list leaves nothing and ends in the error below.
        const chosen = attempts.find(attempt => attempt.try === wanted) ?? attempts.at(-1);
        if (!chosen) {
            throw new CoreError(Translate.instant('addon.mod_lesson.cannotfindattempt'));
        }

        // The profile only adds the picture, so its failure is ignored. Without the attempt itself
        // there is nothing to show, and that error is passed on.
        const [retake, profile] = await Promise.all([
            AddonModLesson.getUserRetake(lesson.id, chosen.try, { cmId, userId }),
            ignoreErrors(CoreUser.getProfile(userId, courseId, true)),
        ]);

        // No field changes before this function runs, so a failed reading can't leave the lesson
        // of one attempt beside the answers of another.
        return () => {
            const { completed, gradeinfo, grade, timetotake } = retake.userstats;

            this.lesson = lesson;
            this.student = { ...student, profileimageurl: profile?.profileimageurl };
            this.labels = attempts.map(attempt => ({
                retake: attempt.try,
                label: AddonModLessonHelper.getRetakeLabel(attempt),
            }));
            this.retake = retake;
            this.pages = retake.answerpages.map(readPage);
            this.grade = gradeinfo ? formatPercent(grade) : '';
            // An attempt that wasn't completed shows no time, even if it has a grade.
            this.timeTaken = gradeinfo && completed ? CoreTime.formatTime(timetotake) : '';
            // The wish may have been missing or unknown. Storing the real number makes the choice
            // and the log match what is shown.
            this.loader.choice.retake = chosen.try;
        };
    }

    /** Some teachers may see the attempts of single groups only. */
    private async findStudent({ id: lessonId }: LessonRecord): Promise<LessonStudent | undefined> {
        const { cmId, userId } = this;
        const info = await ignoreErrors(CoreGroups.getActivityGroupInfo(cmId));
        // Without a default group, or if the groups can't be read, a single reading with group 0
        // is made. Otherwise there is one for each group.
        const groupIds = info?.defaultGroupId ? info.groups.map(({ id }) => id) : [0];
        const readings = groupIds.map(groupId => AddonModLesson.getRetakesOverview(lessonId, { cmId, groupId }));
        // Each error is held back on its own, so one unreadable group doesn't hide a student found
        // in another. If nobody is found, awaiting the original readings below brings such an
        // error out again instead of a plain "not found".
        const overviews = await Promise.all(readings.map(reading => ignoreErrors(reading)));
        const student = overviews.flatMap(overview => overview?.students ?? []).find(({ id }) => id === userId);

        if (!student) {
            // They may be in the group that couldn't be read.
            await Promise.all(readings);
        }

        return student;
    }

    protected formatGrade(grade: number): string {
        return formatPercent(grade);
    }

    protected asNumber(value: unknown): number {
        return Number(value);
    }

    private logView(): void {
        const { cmId, lesson, userId } = this;
        // After loading this is the attempt on the screen, because `fetchData` has written it
        // back.
        const { retake } = this.loader.choice;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_lesson_get_user_attempt',
            name: `${lesson?.name}: ${Translate.instant('addon.mod_lesson.detailedstats')}`,
            data: { id: lesson?.id, userid: userId, try: retake, category: 'lesson' },
            url: `/mod/lesson/report.php?id=${cmId}&action=reportdetail&userid=${userId}&try=${retake}`,
        });
    }
}

function readPage(page: LessonAnswerPage): ReportedPage {
    const isContent = AddonModLessonHelper.answerPageIsContent(page);
    // A page that wasn't answered may have no `answerdata`; the defaults give it an empty list and
    // empty texts.
    const { answers = [], response = '', score = '' } = page.answerdata ?? {};

    return {
        title: page.title,
        type: page.qtype,
        contents: page.contents,
        isGray: !!page.grayout,
        answers: answers.map(([html, statistic]) => ({
            ...(isContent
                ? AddonModLessonHelper.getContentPageAnswerDataFromHtml(html)
                : AddonModLessonHelper.getQuestionPageAnswerDataFromHtml(html)),
            statistic,
        })),
        response,
        score,
    };
}

/**
 * `Number` also accepts a grade that arrives as text. Two decimals are kept: 66.666 is rounded to
 * 66.67 before it is formatted.
 */
const formatPercent = (grade: number): string =>
    Translate.instant('core.percentagenumber', { $a: CoreUtils.formatFloat(round(Number(grade), 2)) });
