/*
 * Answers the delegate's questions about a course when the course's format has no answer of its
 * own. It keeps no state: the replies are fixed or follow from the course passed in. A course's
 * `marker` decides both the section to open and whether there is a name for the highlight.
 */
import { Injectable } from '@angular/core';
import { Translate } from '@core/singletons/translate';
import type { FormatTypeHandler } from '../format-delegate';
import type { CourseAnyRecord, CourseSectionRecord } from '../types';

/** Lays courses out as lists of sections, whatever their format. */
@Injectable({ providedIn: 'root' })
export class CoreCourseFormatDefaultHandler implements FormatTypeHandler {
    name = 'CoreCourseFormatDefault';
    format = 'default';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    displayCourseIndex(): boolean {
        return true;
    }

    displayBlocks(): boolean {
        return true;
    }

    canViewAllSections(): boolean {
        return true;
    }

    displayRefresher(): boolean {
        return true;
    }

    getCourseTitle(course: CourseAnyRecord): string {
        // With `||`, an empty `displayname` also gives way to `fullname`.
        return course.displayname || course.fullname || '';
    }

    getSectionHightlightedName(course: CourseAnyRecord): string | undefined {
        return course.marker ? Translate.instant('core.course.highlighted') : undefined;
    }

    /** The section that the teacher points at. */
    async getCurrentSection(
        course: CourseAnyRecord,
        sections: CourseSectionRecord[],
    ): Promise<CourseSectionRecord | undefined> {
        // The marker is a section's number, not its id: 3 finds the section whose `section` is 3.
        // With no marker, 0 or no match, the result is undefined and the delegate opens the first
        // section.
        return course.marker ? sections.find(({ section }) => section === course.marker) : undefined;
    }

    async shouldRefreshWhenCompletionChanges(): Promise<boolean> {
        return true;
    }

    async invalidateData(): Promise<void> {
        // It reads nothing of its own.
    }
}
