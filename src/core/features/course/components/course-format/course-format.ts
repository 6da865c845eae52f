/*
 * Picks the section of a course to show and keeps that choice current while inputs, events and
 * taps change. Inputs arrive in ngOnChanges, which starts loading the format's components and then
 * passes the sections to treatSections; that keeps the selected section or has chooseSection pick
 * one. Switches run through sectionChanged, which sets the neighbours or the drawn part of the
 * full view, redraws, scrolls and logs. The format's own components share one data object, which
 * is changed in place. The list can be replaced during an await, so treatSections compares it
 * again before it changes the selection.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
    ChangeDetectorRef,
    Component,
    ElementRef,
    inject,
    Input,
    type OnChanges,
    type OnDestroy,
    type OnInit,
    QueryList,
    type SimpleChanges,
    type Type,
    ViewChildren,
} from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { CoreDynamicComponent } from '@core/components/dynamic-component/dynamic-component';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreFabDirective } from '@core/directives/fab';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreBlockSideBlocksButtonComponent } from '@core/features/block/components/side-blocks-button/side-blocks-button';
import { CoreBlockDelegate } from '@core/features/block/services/block-delegate';
import { CoreBlockHelper } from '@core/features/block/services/block-helper';
import { CoreCoursesCourseDownloadsButtonComponent } from '@core/features/courses/components/course-downloads-button/course-downloads-button';
import { UserTourAlignment, UserTourSide } from '@core/features/usertours/classes/options';
import { CoreUserTourDirective } from '@core/features/usertours/directives/user-tour';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreDom } from '@core/singletons/dom';
import { CoreEvents, type CoreEventsData, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { CORE_REFRESH_CONTEXT } from '@core/utils/refresh-context';
import { CoreCourse, CoreCourseProvider } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import { updateClosedModule, updateClosedSection } from '../../services/course-helper/closed';
import type { SectionWithContent } from '../../services/course-helper/module-lists';
import type { ViewedModuleRow } from '../../services/database/course';
import { CoreCourseFormatDelegate, type CurrentSectionChoice } from '../../services/format-delegate';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import type { CourseAnyRecord, CourseSectionRecord } from '../../services/types';
import { CoreCourseCourseIndexComponent, type CourseIndexChoice } from '../course-index/course-index';
import { CoreCourseCourseIndexTourComponent } from '../course-index-tour/course-index-tour';
import { CoreCourseSectionComponent } from '../course-section/course-section';

type Section = CourseSectionRecord & Partial<SectionWithContent>;
type ViewedModule = Pick<ViewedModuleRow, 'cmId' | 'timeaccess' | 'sectionId'>;
/**
 * Taken from the event, so that sectionRequested can pass its request to findSection as it is.
 */
type Place = Pick<CoreEventsData['select_course_tab'], 'sectionId' | 'sectionNumber' | 'moduleId'>;

/** Lays a course out the way its format asks: one section, all of them, or whatever the format draws itself. */
@Component({
    selector: 'core-course-format',
    imports: [
        BASIC_PARTS,
        CoreBlockSideBlocksButtonComponent,
        CoreCoursesCourseDownloadsButtonComponent,
        CoreCourseSectionComponent,
        CoreDynamicComponent,
        CoreEmptyBoxComponent,
        CoreFabDirective,
        CoreFormatTextDirective,
        CoreInfiniteLoadingComponent,
        CoreLoadingComponent,
        CoreNavBarButtonsComponent,
        CoreUserTourDirective,
        IonFab,
        IonFabButton,
        NgTemplateOutlet,
    ],
    templateUrl: './course-format.html',
    styleUrl: './course-format.scss',
})
export class CoreCourseFormatComponent implements OnChanges, OnDestroy, OnInit {
    /** Enough activities to fill a screen: all of a long course would take seconds to draw. */
    static readonly LOAD_MORE_ACTIVITIES = 10;

    @Input() course?: CourseAnyRecord;
    /**
     * Position 0 is left out when all sections are drawn or counted, and when a previous one is
     * looked for. Positions such as showSectionId refer to this array, unlisted sections included.
     */
    @Input() sections: Section[] = [];
    @Input() requestedSectionId?: number;
    @Input() requestedSectionNumber?: number;

    /** Scrolled to when the course opens. */
    @Input() moduleId?: number;
    @Input() isGuest?: boolean;

    /** Whether sections tell how much of them is done. */
    @Input() showProgress = false;

    @ViewChildren(CoreDynamicComponent) protected dynamicComponents?: QueryList<CoreDynamicComponent>;

    protected readonly courseIndexTour = {
        id: 'course-index',
        component: CoreCourseCourseIndexTourComponent,
        side: UserTourSide.Top,
        alignment: UserTourAlignment.End,
        // The button to point at is inside the shadow root of the Ionic one. Until that has been
        // rendered, the outer element is used.
        getFocusedElement: (button: HTMLElement): HTMLElement => button.shadowRoot?.querySelector('button') ?? button,
    };

    /**
     * Missing until the first section is chosen. sectionChanged reads that as the opening of the
     * course: the moduleId input counts then, and the change isn't taken for the user's choice.
     */
    selectedSection?: Section;
    previousSection?: Section;
    nextSection?: Section;

    /** Position of the last section shown when all are. */
    showSectionId = 0;
    canLoadMore = false;

    /** What the format's own components get. */
    data: Record<string, unknown> = {};
    courseFormatComponent?: Type<object>;
    singleSectionComponent?: Type<object>;
    allSectionsComponent?: Type<object>;

    /** What the highlighted section is marked with. */
    highlighted?: string;
    highlightedSectionId?: number;
    displayCourseIndex = false;
    displayBlocks = false;
    hasBlocks = false;
    viewedModules: Record<number, boolean> = {};
    lastModuleViewed?: ViewedModule;
    viewedModulesInitialized = false;
    loaded = false;

    readonly allSectionsId = CoreCourseProvider.ALL_SECTIONS_ID;
    readonly stealthModulesSectionId = CoreCourseProvider.STEALTH_MODULES_SECTION_ID;

    protected lastCourseFormat?: string;
    /**
     * Starts resolved, so treatSections can await it in any case.
     */
    private formatLoaded = Promise.resolve();
    private listeners: ListenerHandle[] = [];
    private isDestroyed = false;

    /** Somebody has gone to another section, and hasn't left the course since. */
    private isSectionChosen = false;
    private readonly changeDetector = inject(ChangeDetectorRef);
    private readonly content = inject(IonContent, { optional: true });
    private readonly page = inject(CORE_REFRESH_CONTEXT, { optional: true });
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngOnInit(): void {
        if (!this.course) {
            void CoreDomUtils.showErrorModal('Course not set');
            void CoreNavigator.back();

            return;
        }

        // Plug-ins of the site bring theirs some time after the start.
        const blockTypes = CoreBlockDelegate.blocksUpdateObservable.subscribe(
            () => this.course && void this.loadHasBlocks(this.course),
        );

        // The subscription is wrapped to look like the other handles, so that ngOnDestroy can
        // release all of them in one loop.
        this.listeners = [
            { off: () => blockTypes.unsubscribe() },
            CoreEvents.on(CoreEvents.SELECT_COURSE_TAB, data => this.sectionRequested(data)),
            CoreEvents.on(CoreEvents.COURSE_MODULE_VIEWED, data => this.moduleViewed(data)),
        ];
    }

    /**
     * Object.assign writes into the existing data object, so whoever holds it sees the new inputs
     * without getting a new reference.
     */
    async ngOnChanges(changes: SimpleChanges): Promise<void> {
        const { course, sections } = this;
        Object.assign(this.data, {
            course,
            sections,
            requestedSectionId: this.requestedSectionId,
            requestedSectionNumber: this.requestedSectionNumber,
            moduleId: this.moduleId,
            isGuest: this.isGuest,
            coreCourseFormatComponent: this,
        });

        // Has to come before the sections are treated: when both inputs change at once,
        // treatSections awaits the formatLoaded promise that is set here. With the steps swapped
        // it would wait for the previous one.
        if (changes['course'] && course) {
            this.formatLoaded = this.loadFormat(course);
            this.displayCourseIndex = CoreCourseFormatDelegate.displayCourseIndex(course);
            this.displayBlocks = CoreCourseFormatDelegate.displayBlocks(course);
            void this.loadHasBlocks(course);
        }

        if (changes['sections'] && course) {
            await this.treatSections(course, sections);
            this.redraw();
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.listeners.forEach(listener => listener.off());
    }

    ionViewDidEnter(): void {
        void Promise.all(this.callComponents('ionViewDidEnter'));
    }

    ionViewDidLeave(): void {
        // From here on moduleViewed may move the selection again, for instance when the user goes
        // from one activity to the next and ends up in another section.
        this.isSectionChosen = false;
        void Promise.all(this.callComponents('ionViewDidLeave'));
    }

    /** @param moduleId The module to scroll to. */
    sectionChanged(section: Section, moduleId?: number): void {
        const previous = this.selectedSection;
        // On opening, the moduleId input wins over the argument. Later only the argument counts,
        // or each switch would look for the activity that the course was opened with.
        const targetId = previous ? moduleId : (this.moduleId ?? moduleId);
        this.selectedSection = section;
        this.data['section'] = section;

        // The view of all has no neighbours and starts afresh: showMoreActivities draws the first
        // batch from position 1.
        if (section.id === this.allSectionsId) {
            this.previousSection = undefined;
            this.nextSection = undefined;
            this.canLoadMore = false;
            this.showSectionId = 0;
            this.showMoreActivities();
        } else {
            this.findNeighbours(section);
        }

        // Drawn before scrolling, so that the activities of a section just selected are in the
        // page when one is looked for.
        this.redraw();
        if (targetId) {
            this.scrollToModule(targetId);
        }
        // Selecting the shown section again neither logs a view nor moves to the top. The first
        // selection isn't somebody's choice, so isSectionChosen becomes true only when another
        // section was shown before.
        if (previous?.id !== section.id) {
            this.isSectionChosen = !!previous;
            if (!targetId) {
                void this.content?.scrollToTop(0);
            }
            void this.logView(section.section, !previous);
        }
    }

    /** Draws the next sections of the view of all. */
    showMoreActivities(infiniteComplete?: () => void): void {
        this.canLoadMore = false;

        let count = 0;
        let position = this.showSectionId + 1;
        // Adds whole sections until the batch is full, so it may go over. With 4, 3 and 5
        // activities at positions 1 to 3 the count runs 4, 7, 12 and stops at 3, which becomes
        // showSectionId. Stealth activities don't count, and sections without content add nothing.
        for (; position < this.sections.length; position++) {
            const { hasContent, modules } = this.sections[position];
            count += hasContent && modules ? modules.filter(({ isStealth }) => !isStealth).length : 0;
            if (count >= CoreCourseFormatComponent.LOAD_MORE_ACTIVITIES) {
                break;
            }
        }

        // When the list runs out, position equals the length, or is one more if everything was
        // shown before. The limit keeps it at the length, which the slices that use it can cope
        // with.
        this.showSectionId = Math.min(position, this.sections.length);
        this.findWhetherMore();
        infiniteComplete?.();
    }

    async openCourseIndex(): Promise<void> {
        const choice = await CoreDomUtils.openModal<CourseIndexChoice>({
            component: CoreCourseCourseIndexComponent as Type<unknown>,
            componentProps: {
                course: this.course,
                sections: this.sections,
                selectedId: await this.getSelectedSectionId(),
            },
        });

        const section = choice && this.sections.find(({ id }) => id === choice.sectionId);
        if (!section) {
            return;
        }

        this.sectionChanged(section);
        this.moduleId = choice.moduleId;
        // A section that the user can't view gets no further than updateClosedSection: its
        // activities are neither scrolled to nor opened.
        if (this.course && !CoreCourseHelper.canUserViewSection(section)) {
            await updateClosedSection(section, this.course.id, this.page);

            return;
        }

        const module = choice.moduleId ? section.modules.find(({ id }) => id === choice.moduleId) : undefined;
        if (!module) {
            return;
        }

        module.handlerData ??= await CoreCourseModuleDelegate.getModuleDataFor(module.modname, module, module.course);
        if (!CoreCourseHelper.canUserViewModule(module)) {
            await updateClosedModule(module);
        }

        this.scrollToModule(module.id);
        // An activity without an action is only scrolled to. The user's own event goes along when
        // there is one; otherwise a new click event takes its place.
        void module.handlerData?.action?.(choice.event ?? new Event('click'), module, module.course);
    }

    /**
     * The format's components and the blocks are refreshed side by side, but the blocks are loaded
     * again only after their invalidation has finished.
     */
    async doRefresh(refresher?: EventTarget | null, done?: () => void, afterCompletionChange?: boolean): Promise<void> {
        const { course } = this;

        await Promise.all([
            ...this.callComponents('doRefresh', refresher, done, afterCompletionChange),
            course && CoreCourse.invalidateCourseBlocks(course.id).then(() => this.loadHasBlocks(course)),
        ]);

        void (refresher as HTMLIonRefresherElement | null | undefined)?.complete();
        done?.();
    }

    /**
     * An arrow function, so that it keeps its component when it is passed on as a value.
     */
    protected readonly getSectionId = (): Promise<number | undefined> => this.getSelectedSectionId();

    /** The section that the user is looking at. */
    async getSelectedSectionId(): Promise<number | undefined> {
        if (this.selectedSection?.id !== this.allSectionsId) {
            return this.selectedSection?.id;
        }

        // Takes the first section whose lower edge hasn't gone above the top of the scrolled area.
        // With the top at 100 and lower edges at 40 and 620, that is the second. Its element id is
        // read as a number; a missing or non-numeric one gives undefined.
        const top = (await this.content?.getScrollElement())?.getBoundingClientRect().top ?? 0;
        const element = [...this.element.querySelectorAll('.core-course-module-list-wrapper')].find(
            section => section.getBoundingClientRect().bottom >= top,
        );

        return Number(element?.id) || undefined;
    }

    /**
     * The section id that came with the view goes first. When no listed section has it, for
     * instance because the section is gone, the one that now holds the activity is taken.
     */
    getViewedModuleSection(
        sections: Section[],
        viewedModule: Pick<ViewedModule, 'cmId' | 'sectionId'>,
    ): Section | undefined {
        const listed = sections.filter(isListed);

        return (
            listed.find(({ id }) => id === viewedModule.sectionId) ??
            listed.find(({ modules }) => modules.some(({ id }) => id === viewedModule.cmId))
        );
    }

    async initializeViewedModules(): Promise<void> {
        if (this.viewedModulesInitialized || !this.course) {
            return;
        }

        // Rows are expected newest first, as the first one becomes lastModuleViewed. The flag is
        // set after the await, so a failed read is tried again on the next call.
        const rows = await CoreCourse.getViewedModules(this.course.id);
        this.viewedModulesInitialized = true;
        this.lastModuleViewed = rows[0];
        rows.forEach(({ cmId }) => (this.viewedModules[cmId] = true));
    }

    async logView(sectionNumber?: number, firstLoad = false): Promise<void> {
        const { course } = this;
        if (!course) {
            return;
        }

        await ignoreErrors(CoreCourse.logView(course.id, sectionNumber));

        // The site opens most courses with all sections on one page.
        const display = course.courseformatoptions?.find(({ name }) => name === 'coursedisplay');
        // Section 0 and no section get the plain course address. Section 3 is added to it after a
        // switch, but on the first load only when coursedisplay is among the options with the
        // value 0.
        const hasOwnPage = !!sectionNumber && (!firstLoad || (display && Number(display.value) === 0));

        await CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_course_view_course',
            name: course.fullname ?? '',
            data: { id: course.id, sectionnumber: sectionNumber, category: 'course' },
            url: `/course/view.php?id=${course.id}${hasOwnPage ? `&section=${sectionNumber}` : ''}`,
        });
    }

    /**
     * Another course of the same format keeps the components there are. Otherwise the three are
     * asked for together and set in one go once all have answered.
     */
    private async loadFormat(course: CourseAnyRecord): Promise<void> {
        if (course.format === this.lastCourseFormat) {
            return;
        }

        this.lastCourseFormat = course.format;
        [this.courseFormatComponent, this.singleSectionComponent, this.allSectionsComponent] = await Promise.all([
            CoreCourseFormatDelegate.getCourseFormatComponent(course),
            CoreCourseFormatDelegate.getSingleSectionComponent(course),
            CoreCourseFormatDelegate.getAllSectionsComponent(course),
        ]);
    }

    private async loadHasBlocks(course: CourseAnyRecord): Promise<void> {
        this.hasBlocks = await CoreBlockHelper.hasCourseBlocks(course.id);
        this.redraw();
    }

    private async treatSections(course: CourseAnyRecord, sections: Section[]): Promise<void> {
        await this.formatLoaded;
        if (!sections.length) {
            this.loaded = true;

            return;
        }

        const current = await CoreCourseFormatDelegate.getCurrentSection(course, sections);

        // Newer sections may have come meanwhile.
        if (sections !== this.sections) {
            return;
        }

        this.highlighted = CoreCourseFormatDelegate.getSectionHightlightedName(course);
        this.highlightedSectionId = current.section.id;
        // Looked up by id, since the new array may hold new records. A selected section that is
        // gone or no longer listed isn't found, and one is chosen as on opening.
        const shown = this.selectedSection && this.findSection(sections, { sectionId: this.selectedSection.id });
        if (shown) {
            this.keepSection(shown);
        } else {
            const section = await this.chooseSection(sections, current);
            // Choosing awaits as well, so the list is compared a second time before the selection
            // changes.
            if (section && sections === this.sections) {
                this.sectionChanged(section);
            }
        }
        this.loaded = true;
    }

    /** The section to open first: what was asked for, then where the user left off, then what the format says. */
    private async chooseSection(sections: Section[], current: CurrentSectionChoice): Promise<Section | undefined> {
        // Failing to read the stored views must not keep the course from opening.
        await ignoreErrors(this.initializeViewedModules());
        const requested = this.findSection(sections, {
            sectionId: this.requestedSectionId,
            sectionNumber: this.requestedSectionNumber,
            moduleId: this.moduleId,
        });
        if (requested) {
            return requested;
        }

        const last = this.lastModuleViewed && this.getViewedModuleSection(sections, this.lastModuleViewed);
        // The format can insist on its own section with forceSelected, and a last section that is
        // closed to the user is passed over. Both lead to the format's section, or to the first
        // listed one if that isn't listed. With nothing listed the result is undefined.
        if (last && !current.forceSelected && CoreCourseHelper.canUserViewSection(last)) {
            return last;
        }

        return this.findSection(sections, { sectionId: current.section.id }) ?? sections.find(isListed);
    }

    /** By the first of these that is known. */
    private findSection(sections: Section[], { sectionId, sectionNumber, moduleId }: Place): Section | undefined {
        const listed = sections.filter(isListed);
        // An id that isn't found falls back to the activity, not to the number: with section id 12
        // unlisted, number 3 and module 40, the section holding module 40 is taken. Number 0 is
        // valid, hence the check against undefined, while an id of 0 counts as none.
        const section = sectionId
            ? listed.find(({ id }) => id === sectionId)
            : sectionNumber !== undefined
              ? listed.find(({ section }) => section === sectionNumber)
              : undefined;

        return section ?? (moduleId ? this.getViewedModuleSection(listed, { cmId: moduleId }) : undefined);
    }

    /** Shows the same section with its newest data, as far as it was shown. */
    private keepSection(section: Section): void {
        this.selectedSection = section;
        this.data['section'] = section;

        // What was drawn stays drawn. With 8 as showSectionId and a new list of 6, the limit gives
        // 6. Nothing is logged or scrolled, as the user hasn't moved.
        if (section.id === this.allSectionsId) {
            this.showSectionId = Math.min(this.showSectionId, this.sections.length);
            this.findWhetherMore();
        } else {
            this.findNeighbours(section);
        }
    }

    private findNeighbours(section: Section): void {
        // From position 3, positions 2 and 1 are tried backwards for the previous section, and 4
        // onwards for the next. Math.max keeps the first range empty for position 0 and for -1,
        // when the section isn't found; a plain -1 would count from the end of the array.
        const position = this.sections.findIndex(({ id }) => id === section.id);
        const canView = (candidate: Section): boolean =>
            isListed(candidate) && CoreCourseHelper.canUserViewSection(candidate);

        this.previousSection = this.sections.slice(1, Math.max(position, 1)).reverse().find(canView);
        this.nextSection = this.sections.slice(position + 1).find(canView);
    }

    /** What is drawn so far of the view of all. */
    protected getShownSections(): Section[] {
        // The end of a slice is exclusive, so 1 is added to include showSectionId itself: 3 gives
        // positions 1 to 3.
        return this.sections.slice(1, this.showSectionId + 1).filter(isListed);
    }

    private findWhetherMore(): void {
        // Only sections with activities count, so empty ones at the end don't ask for another
        // batch.
        this.canLoadMore = this.sections
            .slice(this.showSectionId + 1)
            .some(({ hasContent, modules }) => hasContent && modules?.length);
    }

    private sectionRequested(request: CoreEventsData['select_course_tab']): void {
        const { name, moduleId, courseId = this.course?.id } = request;
        // A request with a name is ignored, and one without a course id is taken as meant for this
        // course.
        const isHere = !name && courseId === this.course?.id;
        const section = isHere && this.findSection(this.sections, request);
        if (!section) {
            return;
        }

        // With all sections on view, an activity is reached by drawing as far as its section
        // instead of switching to it. Math.max never takes back what is drawn: from 4, a section
        // at 9 gives 9 and one at 2 leaves 4.
        if (moduleId && this.selectedSection?.id === this.allSectionsId) {
            this.showSectionId = Math.max(this.showSectionId, this.sections.indexOf(section));
            this.findWhetherMore();
            this.redraw();
            this.scrollToModule(moduleId);
        } else {
            this.sectionChanged(section, moduleId);
        }
    }

    private moduleViewed(data: CoreEventsData['course_module_viewed']): void {
        if (data.courseId !== this.course?.id) {
            return;
        }

        this.viewedModules[data.cmId] = true;
        // Older views only mark the activity as viewed. A newer one also becomes the last and may
        // move the selection; with no last view known, any time counts as newer.
        if (!this.lastModuleViewed || data.timeaccess > this.lastModuleViewed.timeaccess) {
            this.lastModuleViewed = data;

            // The selection follows the user to the section of the new activity, but only while a
            // single section is shown, and not after somebody has picked a section without leaving
            // since.
            const selectedId = this.selectedSection?.id;
            // The view of an activity that was left can be told late.
            if (selectedId !== undefined && selectedId !== this.allSectionsId && !this.isSectionChosen) {
                const section = this.getViewedModuleSection(this.sections, data);
                if (section && section.id !== selectedId) {
                    this.sectionChanged(section, data.cmId);
                    // sectionChanged has just set it to true, as another section was shown before.
                    // Following an activity isn't a choice, so later views can still move the
                    // selection.
                    this.isSectionChosen = false;
                }
            }
        }
        this.redraw();
    }

    private scrollToModule(moduleId: number): void {
        void CoreDom.scrollToElement(this.element, `#core-course-module-${moduleId}`, { addYAxis: -10 });
    }

    private callComponents(method: string, ...args: unknown[]): Promise<unknown>[] {
        return (this.dynamicComponents?.toArray() ?? []).map(component =>
            component.callComponentMethod(method, ...args),
        );
    }

    /**
     * Callers can get here after awaiting something, when the component may have been destroyed.
     * Nothing is drawn then.
     */
    private redraw(): void {
        if (!this.isDestroyed) {
            this.changeDetector.detectChanges();
        }
    }
}

/** Whether there is anything to see of the section. Activities that can be opened but stand in no list are in one of their own. */
function isListed(section: Section): boolean {
    // Only an explicit false hides a section: a record without hasContent is listed.
    return section.hasContent !== false && !CoreCourseHelper.isSectionStealth(section);
}
