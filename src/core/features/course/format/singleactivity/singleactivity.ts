/*
 * Describes the single activity format to the format delegate. It switches off what only makes
 * sense with several sections, and names the component that takes the place of the section list.
 * The refresher depends on the activity, so that the page and the activity's screen don't both
 * bring one. The social format inherits all of this.
 */
import { Injectable, type Type } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import type { FormatTypeHandler } from '../../services/format-delegate';
import { canUserViewModule } from '../../services/course-helper/visibility';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import type { CourseAnyRecord, CourseSectionRecord } from '../../services/types';

/** Courses that are one activity: its screen is the course's. */
@Injectable({ providedIn: 'root' })
export class CoreCourseFormatSingleActivityHandlerService implements FormatTypeHandler {
    name = 'CoreCourseFormatSingleActivity';
    format = 'singleactivity';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    displayCourseIndex(): boolean {
        return false;
    }

    canViewAllSections(): boolean {
        return false;
    }

    /** Some activities bring a refresher of their own, once they are open. */
    displayRefresher(_course: CourseAnyRecord, sections: CourseSectionRecord[]): boolean {
        // A course without sections or without activities gives undefined here, which counts as
        // nothing to show.
        const module = sections[0]?.modules?.[0];

        // With no activity, or a closed one, no screen is there to bring a refresher, so the page
        // has to show its own. For an open activity its type decides.
        return (
            !module ||
            !canUserViewModule(module) ||
            CoreCourseModuleDelegate.displayRefresherInSingleActivity(module.modname)
        );
    }

    /** Nothing of the activity's completion is shown. */
    async shouldRefreshWhenCompletionChanges(): Promise<boolean> {
        return false;
    }

    /**
     * The import delays loading the component and all it depends on until a course of this format
     * is opened.
     */
    async getCourseFormatComponent(): Promise<Type<object>> {
        const { CoreCourseFormatSingleActivityComponent } = await import('./components/singleactivity');

        return CoreCourseFormatSingleActivityComponent;
    }
}

export const CoreCourseFormatSingleActivityHandler = makeSingleton(CoreCourseFormatSingleActivityHandlerService);
