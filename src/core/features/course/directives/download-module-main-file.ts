/*
 * Turns an element into a button that opens an activity's file. The click listener decides at the
 * time of the click whether there is an activity to open, and if so keeps the click to itself. It
 * then fills in whatever inputs are missing, from the module's record, the prefetch handler of its
 * type or the course service, and leaves downloading and opening to the course helper.
 */
import { Directive, ElementRef, inject, Input, type OnInit } from '@angular/core';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreCourse } from '../services/course';
import { CoreCourseHelper } from '../services/course-helper';
import { CoreCourseModulePrefetchDelegate } from '../services/module-prefetch-delegate';
import type { CourseModuleRecord } from '../services/types';

/** Opens the main file of an activity on a click, after downloading it where that is needed. */
@Directive({ selector: '[core-course-download-module-main-file]' })
export class CoreCourseDownloadModuleMainFileDirective implements OnInit {
    /**
     * Wins over moduleId when both are set.
     */
    @Input() module?: CourseModuleRecord;

    /** Stands in for a missing module. */
    @Input() moduleId?: number | string;
    @Input() courseId?: number | string;
    @Input() component?: string;
    @Input() componentId?: string | number;
    @Input() files?: RemoteFileInfo[];

    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngOnInit(): void {
        // The inputs are read on each click, so a module that is set late still counts. With
        // neither a module nor an id the click goes its normal way.
        this.element.addEventListener('click', event => {
            if (this.module || this.moduleId) {
                event.preventDefault();
                event.stopPropagation();
                void this.openFile();
            }
        });
    }

    private async openFile(): Promise<void> {
        await CoreDomUtils.tryWhileLoading(async () => {
            // Attributes arrive as strings: "5" becomes 5, while a missing, empty or non-numeric
            // value gives NaN or 0 and falls back to the module's course.
            const courseId = Number(this.courseId) || this.module?.course;
            const module = this.module ?? (await CoreCourse.getModule(Number(this.moduleId), courseId));

            const downloads = CoreCourseModulePrefetchDelegate.getPrefetchHandlerFor(module.modname);

            // An empty list of files counts as none, so the contents are then asked for. A failure
            // here or in the steps before ends in the error message named below.
            await CoreCourseHelper.downloadModuleAndOpenFile(
                module,
                courseId ?? module.course,
                this.component ?? downloads?.component ?? '',
                this.componentId ?? module.id,
                // Courses list their modules without files.
                this.files?.length ? this.files : await CoreCourse.getModuleContents(module),
            );
        }, 'core.errordownloading');
    }
}
