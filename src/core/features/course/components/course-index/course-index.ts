/*
 * Turns the sections it is given into rows once, when it opens as a modal, and notes which are
 * locked, done or to be expanded. The rows aren't built again when the inputs change later. A
 * choice ends in selectSectionOrModule, which dismisses the modal with a CourseIndexChoice for
 * openCourseIndex to act on; closeModal dismisses it with nothing. No section is switched here.
 */
import { Component, ElementRef, inject, Input, type OnInit } from '@angular/core';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreUpdateNonReactiveAttributesDirective } from '@core/directives/update-non-reactive-attributes';
import { CoreDom } from '@core/singletons/dom';
import { ModalController } from '@core/singletons/ionic';
import { CoreCourse, CoreCourseProvider } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import type { SectionWithContent } from '../../services/course-helper/module-lists';
import {
    CoreCourseModuleCompletionStatus,
    type CourseAnyRecord,
    type CourseModuleRecord,
    type CourseSectionRecord,
} from '../../services/types';

export interface CourseIndexChoice {
    sectionId: number;
    moduleId?: number;

    /** The user's own tap or key. */
    event?: Event;
}

/**
 * Wraps the record, so that what the list works out about a section isn't written on the course's
 * own data.
 */
interface IndexSection {
    section: CourseSectionRecord;
    modules: IndexModule[];
    isLocked: boolean;
    expanded: boolean;
}

interface IndexModule {
    module: CourseModuleRecord;
    isLocked: boolean;

    /** Missing when the site doesn't follow it. */
    isDone?: boolean;
}

/** Lists the sections of a course with their activities, to jump to one. */
@Component({
    selector: 'core-course-course-index',
    imports: [CoreFormatTextDirective, CoreUpdateNonReactiveAttributesDirective, LIST_PARTS, PAGE_PARTS],
    templateUrl: './course-index.html',
    styleUrl: './course-index.scss',
})
export class CoreCourseCourseIndexComponent implements OnInit {
    @Input() course?: CourseAnyRecord;
    @Input() sections: (CourseSectionRecord & Partial<SectionWithContent>)[] = [];

    /** The section that the user is looking at. */
    @Input() selectedId?: number;

    protected list: IndexSection[] = [];
    protected readonly allSectionsId = CoreCourseProvider.ALL_SECTIONS_ID;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    /**
     * Only an explicit false in hasContent leaves a section out, and a locked one stays in. The
     * section matching selectedId starts expanded; without a selectedId none does.
     */
    ngOnInit(): void {
        this.list = this.sections
            .filter(
                ({ id, hasContent }) => id !== CoreCourseProvider.STEALTH_MODULES_SECTION_ID && hasContent !== false,
            )
            .map(section => ({
                section,
                modules: getModules(section),
                isLocked: !CoreCourseHelper.canUserViewSection(section),
                expanded: section.id === this.selectedId,
            }));

        // A duration of 0 jumps there without an animation.
        void CoreDom.scrollToElement(this.element, '[aria-current]', { duration: 0 });
    }

    async selectSectionOrModule(event: Event, sectionId: number, moduleId?: number): Promise<void> {
        const choice: CourseIndexChoice = { event, sectionId, moduleId };
        await ModalController.dismiss(choice);
    }

    /**
     * Dismissing without data gives openCourseIndex no choice, so the selection stays as it was.
     */
    async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }
}

/** Sites tell no address of what is locked. It is listed all the same. */
function getModules(section: CourseSectionRecord): IndexModule[] {
    return section.modules
        .filter(module => !module.isStealth && !CoreCourse.isModuleText(module))
        .map(module => ({
            module,
            isLocked: !CoreCourseHelper.canUserViewModule(module, section),
            isDone: isDone(module),
        }));
}

/**
 * Gives undefined when tracking is 0 or missing or the user isn't tracked, true for the two
 * complete states, and false for any other state. Only an explicit false in istrackeduser counts
 * as not tracked.
 */
function isDone({ completiondata }: CourseModuleRecord): boolean | undefined {
    return completiondata?.tracking && completiondata.istrackeduser !== false
        ? completiondata.state === CoreCourseModuleCompletionStatus.COMPLETION_COMPLETE ||
              completiondata.state === CoreCourseModuleCompletionStatus.COMPLETION_COMPLETE_PASS
        : undefined;
}
