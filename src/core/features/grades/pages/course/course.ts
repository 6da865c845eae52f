/*
 * Shows one person's grades in a course and follows links that lead to another person or another
 * row. The route's parameters come first and decide whose grades are read and whether swiping is
 * possible. Once the view exists, the swipe manager starts and the loader reads table, newest
 * grades and profile side by side. That read gives back a function which fills in the fields in
 * one go. A wanted row is opened last, because it has to be among the loaded rows. A change of the
 * query parameters repeats these steps with a new manager.
 */
import { NgTemplateOutlet } from '@angular/common';
import { type AfterViewInit, Component, ElementRef, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute, type Params } from '@angular/router';
import { distinctUntilChanged, skip, type Subscription } from 'rxjs';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreLoader, type Load, type ShowContent } from '@core/classes/loader/loader';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreActionDirective } from '@core/directives/action';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { CoreUserParticipantsSource } from '@core/features/user/classes/participants-source';
import type { UserSummary } from '@core/features/user/services/types';
import { CoreUser } from '@core/features/user/services/user';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { CoreDom } from '@core/singletons/dom';
import { Translate } from '@core/singletons/translate';
import { GRADES_USER_REPORT_PATH } from '@core/site-protocol/grades';
import { ignoreErrors } from '@core/utils/promises';
import { nextTick } from '@core/utils/timing';
import { waitBriefly } from '@core/utils/wait-briefly';
import { CoreGradesCoursesSource } from '../../classes/courses-source';
import {
    CoreGradesCourseCoursesSwipeManager,
    CoreGradesCourseParticipantsSwipeManager,
} from '../../classes/swipe-managers';
import { GRADES_COMPONENT } from '../../constants';
import { CoreGrades } from '../../services/grades';
import { CoreGradesHelper } from '../../services/grades-helper';
import type { GradesColumn, GradesRow } from '../../services/types';
import { findCourseTotal, findNewestGrades, getGrade, isUngraded, type NewestGrade, pickNewestGrades } from './summary';

/** Height of a row, in pixels. It tells how many fill the window. */
const ROW_HEIGHT = 44;

/** Somebody's grades in a course: the total and the newest ones above the whole table. */
@Component({
    selector: 'page-core-grades-course',
    imports: [
        CoreActionDirective,
        CoreFormatTextDirective,
        CoreInfiniteLoadingComponent,
        CoreLoadedComponent,
        CoreSwipeNavigationDirective,
        CoreTimeAgoPipe,
        CoreUserAvatarComponent,
        LIST_PARTS,
        NgTemplateOutlet,
        PAGE_PARTS,
    ],
    templateUrl: './course.html',
    styleUrl: './course.scss',
})
export class CoreGradesCoursePage implements AfterViewInit, OnDestroy, OnInit {
    /**
     * Stays unset when the route has no usable course, which ngAfterViewInit takes as the sign to
     * load nothing.
     */
    courseId!: number;
    userId!: number;

    /** A row to open once the table is there. */
    gradeId?: number;
    /**
     * Absent when the route names no source, and when somebody else's grades are opened from the
     * list of courses. Each use allows for that.
     */
    swipeManager?: CoreGradesCourseCoursesSwipeManager | CoreGradesCourseParticipantsSwipeManager;
    columns: GradesColumn[] = [];
    rows: GradesRow[] = [];
    /**
     * Number of rows on view, counted from the top. It grows by a windowful at a time or up to a
     * wanted row, and may pass the length of the table.
     */
    rowsOnView = 0;
    totalColumnsSpan = 0;
    title = '';
    useLegacyLayout = false;
    withinSplitView = false;

    protected total?: GradesRow;
    protected newest: NewestGrade[] = [];

    /** The table has nothing but dashes. */
    protected isUngraded = false;

    /** Whose grades these are, unless they are the reader's own or the title tells it. */
    protected student?: UserSummary;
    protected readonly component = GRADES_COMPONENT;
    protected readonly getGrade = getGrade;
    /**
     * Its functions read the course and the user at the time of the call, so the same loader still
     * serves after showOthers has changed the user.
     */
    protected readonly loader = new CoreLoader({
        read: (_, load) => this.readGrades(load),
        forget: () =>
            Promise.allSettled([
                CoreGrades.invalidateCourseGradesData(this.courseId, this.userId),
                CoreGrades.invalidateCourseGradesItemsData(this.courseId, this.userId),
            ]),
        errorText: 'core.course.couldnotloadsectioncontent',
        logView: () => this.logView(),
    });
    private readonly expandLabel = Translate.instant('core.expand');
    private readonly collapseLabel = Translate.instant('core.collapse');
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly route = inject(ActivatedRoute);
    /**
     * Field initializers run from top to bottom, so this has to stay below the route that it
     * reads.
     */
    private readonly source = this.route.snapshot.data['swipeManagerSource'] as 'courses' | 'participants' | undefined;
    private changes?: Subscription;

    /** Whether there is room for the most important columns only. */
    get showSummary(): boolean {
        return CoreScreen.isMobile || this.withinSplitView;
    }

    /** A tab of a course has the course's header. */
    protected get hasHeader(): boolean {
        return !!this.source;
    }

    protected get shownColumns(): GradesColumn[] {
        return this.showSummary ? this.columns.filter(({ hiddenPhone }) => !hiddenPhone) : this.columns;
    }

    ngOnInit(): void {
        try {
            this.readParams();
        } catch (error) {
            this.loader.leave(error);

            return;
        }

        this.useLegacyLayout = !CoreSites.getCurrentSite()?.isVersionGreaterEqualThan('4.1');

        // The query parameters hand their current value to a new subscriber. That one was read
        // above, so skip drops it, and the comparison lets through only a change of user or row.
        if (this.source !== 'participants') {
            // The router keeps the page when a link leads to other grades of the same course.
            this.changes = this.route.queryParams
                .pipe(
                    distinctUntilChanged((a, b) => a['userId'] === b['userId'] && a['gradeId'] === b['gradeId']),
                    skip(1),
                )
                .subscribe(params => void this.showOthers(params));
        }
    }

    async ngAfterViewInit(): Promise<void> {
        if (!this.courseId) {
            return;
        }

        this.withinSplitView = !!this.element.parentElement?.closest('core-split-view');
        // The order matters: the loaded content asks the manager for the title, and the wanted row
        // can only be found among the rows that the loader has filled in.
        await this.swipeManager?.start();
        await this.loader.begin();
        this.findNeighbours();
        await this.showWantedRow();
    }

    ngOnDestroy(): void {
        this.swipeManager?.destroy();
        this.changes?.unsubscribe();
    }

    /** @param isExpanded Instead of the opposite of what it is. */
    toggleRow(row: GradesRow, isExpanded = !row.expanded): void {
        // 1 for opening, -1 for closing, and 0 when the row is in that state already, which leaves
        // the rowspans around it as they are.
        const step = Number(isExpanded) - Number(!!row.expanded);
        const position = this.rows.indexOf(row);
        // With 4 columns and a colspan of 1 the search starts at 5, or at 4 in the legacy layout.
        // Going upwards, a leader with colspan 5 and rowspan 3 gets rowspan 4 when the row opens.
        // After that only one with colspan 6 counts, so each surrounding level changes once.
        let span = this.columns.length + (row.colspan ?? 0) - (this.useLegacyLayout ? 1 : 0);

        row.expanded = isExpanded;

        // The cells at the left of the categories around it have one row more to span.
        for (const leader of this.rows.slice(0, Math.max(0, position)).reverse()) {
            // Before 4.1 the leader's cell shares a row with the category's name, so the type of
            // the row doesn't tell. A row that can't be expanded is taken instead, provided that
            // it has a rowspan.
            const isLeader = this.useLegacyLayout ? !leader.expandable : leader.itemtype === 'leader';

            if (isLeader && leader.rowspan && leader.colspan === span) {
                leader.rowspan += step;
                span++;
            }
        }
    }

    loadMore(complete?: () => void): void {
        this.rowsOnView += this.getRowsOnWindow();
        complete?.();
    }

    rowAriaLabel(row: GradesRow): string | undefined {
        return row.expandable && this.showSummary
            ? `${row.expanded ? this.collapseLabel : this.expandLabel} ${row.ariaLabel}`
            : undefined;
    }

    /** Opens a row and brings it into view. */
    protected async showRow(row: GradesRow): Promise<void> {
        // A row beyond those on view couldn't be scrolled to. With 18 on view, a row at index 20
        // raises the count to 21, while one at index 3 leaves it at 18.
        this.rowsOnView = Math.max(this.rowsOnView, this.rows.indexOf(row) + 1);

        if (!row.expanded) {
            this.toggleRow(row, true);
        }

        await CoreDom.scrollToElement(this.element, `#grade-${row.id}`);
    }

    protected async openActivity({ moduleId = 0 }: GradesRow): Promise<void> {
        await CoreCourseHelper.navigateToModule(moduleId, { courseId: this.courseId });
    }

    /** The cells of a row beside those of the columns that are shown. */
    protected getDetails(row: GradesRow): GradesColumn[] {
        return this.columns.filter(({ name, hiddenPhone }) => hiddenPhone && row[name]);
    }

    /** The names of categories span the whole table, whose hidden columns they don't know. */
    protected getColspan({ colspan = 1, expandable }: GradesRow): number {
        // With 5 columns of which 2 are shown, a colspan of 5 becomes 2, and a colspan of 1 stays
        // 1 instead of dropping to -2. An expandable row keeps its own.
        return expandable ? colspan : Math.max(1, colspan - this.columns.length + this.shownColumns.length);
    }

    /**
     * The manager comes last because its choice depends on the course and the user read before it.
     */
    private readParams(): void {
        const { route } = this;

        this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
        this.userId = CoreNavigator.getRouteNumberParam('userId', { route }) ?? CoreSites.getCurrentSiteUserId();
        this.gradeId = CoreNavigator.getRouteNumberParam('gradeId', { route });
        this.swipeManager = this.createSwipeManager();
    }

    private createSwipeManager(): CoreGradesCoursePage['swipeManager'] {
        if (this.source === 'participants') {
            return new CoreGradesCourseParticipantsSwipeManager(
                CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(CoreUserParticipantsSource, [
                    this.courseId,
                    CoreNavigator.getRouteParam<string>('search', { route: this.route }),
                ]),
            );
        }
        if (this.source === 'courses' && this.userId === CoreSites.getCurrentSiteUserId()) {
            // The next course would show the reader's own grades, not those of somebody else.
            return new CoreGradesCourseCoursesSwipeManager(
                CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(CoreGradesCoursesSource, []),
            );
        }

        return undefined;
    }

    /** Who comes by a link gets on to them as well. The grades don't wait for them. */
    private findNeighbours(): void {
        // Without a manager this compares undefined with false, so nothing is loaded.
        if (this.swipeManager?.loaded === false) {
            void ignoreErrors(this.swipeManager.load());
        }
    }

    /**
     * Takes the user and the row from the emitted parameters and leaves the course alone. The old
     * manager is destroyed before it is replaced, as ngOnDestroy reaches only the latest one. The
     * steps then follow those of ngAfterViewInit, with restart in place of begin.
     */
    private async showOthers(params: Params): Promise<void> {
        this.userId = CoreNavigator.getRouteNumberParam('userId', { params }) ?? CoreSites.getCurrentSiteUserId();
        this.gradeId = CoreNavigator.getRouteNumberParam('gradeId', { params });
        this.swipeManager?.destroy();
        this.swipeManager = this.createSwipeManager();

        await this.swipeManager?.start();
        await this.loader.restart();
        this.findNeighbours();
        await this.showWantedRow();
    }

    private async showWantedRow(): Promise<void> {
        const row = this.gradeId && this.rows.find(({ id }) => id === this.gradeId);

        if (row) {
            // Used up, so that a later call doesn't open the row again. The wish stays when no row
            // has that id.
            this.gradeId = undefined;
            // The table is hidden until it has been drawn.
            await nextTick();
            await this.showRow(row);
        }
    }

    /**
     * Gives back a function instead of writing to the fields, so a table that can't be read or
     * formatted leaves them as they were. The newest grades and the profile are extras: if they
     * fail, the result is an empty list or no student.
     */
    private async readGrades({ isRefresh }: Load): Promise<ShowContent> {
        // Taken at the start, so that all requests are for the same person even if showOthers
        // changes the user meanwhile.
        const { courseId, userId } = this;
        const finding = findNewestGrades(courseId, userId);
        const isOther = userId !== CoreSites.getCurrentSiteUserId();
        const [table, newest, student] = await Promise.all([
            CoreGrades.getCourseGradesTable(courseId, userId),
            // Those on the screen stay there while they are read again.
            isRefresh ? finding : waitBriefly(finding, CoreSites.getCurrentSite()),
            isOther ? ignoreErrors(CoreUser.getProfile(userId, courseId, true)) : undefined,
        ]);
        const { columns, rows } = await CoreGradesHelper.formatGradesTable(table);

        return () => {
            this.columns = columns;
            this.rows = rows;
            // Goes back to one windowful even if scrolling or a wanted row had raised it.
            this.rowsOnView = this.getRowsOnWindow();
            // Counts hidden columns too: a name that spans 3 and two cells of 1 give 5.
            this.totalColumnsSpan = columns.reduce((total, { colspan }) => total + colspan, 0);
            this.total = findCourseTotal(rows);
            this.newest = pickNewestGrades(newest ?? [], rows);
            this.isUngraded = isUngraded(rows);
            this.student = this.source === 'participants' ? undefined : student;
            // An empty name in the first row gives way to the general word because of the ||
            // there, whereas ?? would keep it.
            this.title =
                this.swipeManager?.getPageTitle() ??
                // Who opens the page by its address comes without the list.
                (this.source === 'participants' ? student?.fullname : undefined) ??
                (rows.at(0)?.gradeitem || Translate.instant('core.grades.grades'));
        };
    }

    private getRowsOnWindow(): number {
        // A window of 800 pixels gives 18 rows; the part of a nineteenth isn't counted.
        return Math.floor(window.innerHeight / ROW_HEIGHT);
    }

    private async logView(): Promise<void> {
        const { courseId, userId, title } = this;
        const ofOther = userId === CoreSites.getCurrentSiteUserId() ? '' : `&userid=${userId}`;

        // A log that fails doesn't keep the event below from being sent.
        await ignoreErrors(CoreGrades.logCourseGradesView(courseId, userId));

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'gradereport_user_view_grade_report',
            name: title,
            data: { id: courseId, userid: userId, category: 'grades' },
            url: `${GRADES_USER_REPORT_PATH}index.php?id=${courseId}${ofOther}`,
        });
    }
}
