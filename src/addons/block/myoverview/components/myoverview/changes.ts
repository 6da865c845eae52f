/*
 * Compares two readings of a course list, so that a newer one is announced when it differs in what
 * people see. The order of the courses makes no difference to either comparison.
 */
import type { EnrolledCourseRecord } from '@core/features/courses/services/types';

/** Whether somebody who sees the one list would want to see the other. */
export function coursesHaveMeaningfulChanges(previous: EnrolledCourseRecord[], next: EnrolledCourseRecord[]): boolean {
    if (previous.length !== next.length) {
        return true;
    }

    // Sorts copies, as the callers' lists must keep their order. Equal lengths, checked above,
    // make after[index] exist.
    const [before, after] = [previous, next].map(courses =>
        [...courses].sort((a, b) => compareTexts(a.fullname, b.fullname)),
    );

    return before.some(
        (course, index) =>
            course.progress !== after[index].progress ||
            course.categoryname !== after[index].categoryname ||
            getName(course) !== getName(after[index]),
    );
}

export function customFilterCoursesHaveMeaningfulChanges(
    previous: EnrolledCourseRecord[],
    next: EnrolledCourseRecord[],
): boolean {
    // With equal lengths, one unknown id is enough to tell that the members differ.
    const ids = new Set(previous.map(({ id }) => id));

    return previous.length !== next.length || next.some(({ id }) => !ids.has(id));
}

export function compareTexts(a: string, b: string): number {
    return a.toLowerCase().localeCompare(b.toLowerCase());
}

function getName({ displayname, fullname }: EnrolledCourseRecord): string {
    return displayname || fullname;
}
