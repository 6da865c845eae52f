/*
 * Puts the first activity of the first section on the course's page. New inputs lead to a lookup
 * of the screen for that activity's type, and the dynamic component creates it and passes on the
 * module and the course's id. What is shown follows from two fields, the screen's class and its
 * data: a notice for a closed activity, the unsupported notice for an unknown type, or the screen
 * itself. Refreshing and the page's enter and leave hooks are passed on to that screen.
 */
import { Component, Input, type OnChanges, type SimpleChanges, type Type, ViewChild } from '@angular/core';
import type { AnyLoader } from '@core/classes/loader/loader';
import { CoreDynamicComponent } from '@core/components/dynamic-component/dynamic-component';
import { CoreLoadFailureComponent } from '@core/components/load-error/load-failure';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreCourseModuleInfoComponent } from '../../../components/module-info/module-info';
import { CoreCourseUnsupportedModuleComponent } from '../../../components/unsupported-module/unsupported-module';
import { CoreCourse } from '../../../services/course';
import { canUserViewModule } from '../../../services/course-helper/visibility';
import { CoreCourseModuleDelegate } from '../../../services/module-delegate';
import type { CourseAnyRecord, CourseModuleRecord, CourseSectionRecord } from '../../../services/types';

/** Shows the only activity of a course in place of its sections. */
@Component({
    selector: 'core-course-format-single-activity',
    imports: [
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreDynamicComponent,
        CoreLoadFailureComponent,
        CoreLoadingComponent,
        CoreNavBarButtonsComponent,
    ],
    template: `
        <core-dynamic-component [component]="componentClass" [data]="data">
            @if (data['module'] && !locked) {
                <core-loading />
            }
        </core-dynamic-component>
        @if (locked; as module) {
            <core-course-module-info
                [module]="module"
                [courseId]="course!.id"
                [description]="module.description"
                [showAvailabilityInfo]="true"
            />
        }
        @if (loader; as loader) {
            <core-load-failure [by]="loader" />
        }
        <core-navbar-buttons slot="end">
            <ion-button
                fill="clear"
                [hidden]="!hasSummary"
                [attr.aria-label]="'core.course.activitysummary' | translate"
                [core-action]="() => openSummary()"
            >
                <ion-icon slot="icon-only" name="fas-ellipsis-vertical" aria-hidden="true" />
            </ion-button>
        </core-navbar-buttons>
    `,
    host: { class: 'core-narrow' },
})
export class CoreCourseFormatSingleActivityComponent implements OnChanges {
    @Input() course?: CourseAnyRecord;
    @Input() sections?: CourseSectionRecord[];

    /**
     * Missing until the view is first rendered, hence the optional calls below.
     */
    @ViewChild(CoreDynamicComponent) protected dynamicComponent?: CoreDynamicComponent;

    protected componentClass?: Type<object>;
    /**
     * One object is kept for good and its keys are overwritten, so the reference that the template
     * binds stays the same.
     */
    protected data: Record<string, unknown> = {};

    /** The activity, as long as it isn't open to the user. */
    protected get locked(): CourseModuleRecord | undefined {
        // The component class counts first: once a screen has been found, it stays even if later
        // sections say that the activity is closed.
        const module = this.data['module'] as CourseModuleRecord | undefined;

        return module && !this.componentClass && !canUserViewModule(module) ? module : undefined;
    }

    /**
     * Serves ngOnChanges too. It is false both before a lookup and after one that found nothing,
     * so either way the next change of inputs looks again. With a real screen in place the class
     * is kept and only the data changes.
     */
    protected get hasSummary(): boolean {
        return !!this.componentClass && this.componentClass !== CoreCourseUnsupportedModuleComponent;
    }

    /** The activity's, unless its screen says by itself what couldn't be loaded. */
    protected get loader(): AnyLoader | undefined {
        // The fallback to an empty object covers the time before the first sections and a course
        // without activities: modname is then undefined, and so is the loader.
        const { modname } = (this.data['module'] as CourseModuleRecord | undefined) ?? {};

        return modname && CoreCourseModuleDelegate.displayRefresherInSingleActivity(modname)
            ? (this.dynamicComponent?.instance as { loader?: AnyLoader } | undefined)?.loader
            : undefined;
    }

    async ngOnChanges(changes: SimpleChanges): Promise<void> {
        // Other inputs don't matter here. With an empty list of sections the earlier activity
        // stays on screen.
        if ((!changes['course'] && !changes['sections']) || !this.course || !this.sections?.length) {
            return;
        }

        // Any further sections or modules are ignored.
        const module = this.sections[0].modules?.[0];
        this.data['courseId'] = this.course.id;
        // Set before the lookup, so that the template can show a loading sign or the reason for
        // the closure while the class is still missing.
        this.data['module'] = module;

        // A plug-in of a site in trouble may have come by now.
        if (module && !this.hasSummary && canUserViewModule(module)) {
            // A closed activity never gets this far, so its screen isn't created and can't ask the
            // site for content that the user may not see.
            const mainComponent = await CoreCourseModuleDelegate.getMainComponent(this.course, module);
            this.componentClass = (mainComponent as Type<object>) ?? CoreCourseUnsupportedModuleComponent;
        }
    }

    async doRefresh(refresher?: unknown, _done?: () => void, afterCompletionChange?: boolean): Promise<void> {
        // The format shows nothing of completion, so such a change is no reason to load the
        // activity again.
        if (afterCompletionChange) {
            return;
        }

        // The screen refreshes first, and the blocks are invalidated once it is done. If the
        // screen's refresh rejects, the blocks are left as they are.
        await this.dynamicComponent?.callComponentMethod('doRefresh', refresher);
        if (this.course) {
            await CoreCourse.invalidateCourseBlocks(this.course.id);
        }
    }

    /** An activity that has a page of its own has the button there. */
    protected async openSummary(): Promise<void> {
        await this.dynamicComponent?.callComponentMethod('openModuleSummary');
    }

    /**
     * The screen isn't a page, so Ionic doesn't call its hooks: the course's page has to pass them
     * down through this component.
     */
    ionViewDidEnter(): void {
        void this.dynamicComponent?.callComponentMethod('ionViewDidEnter');
    }

    ionViewDidLeave(): void {
        void this.dynamicComponent?.callComponentMethod('ionViewDidLeave');
    }
}
