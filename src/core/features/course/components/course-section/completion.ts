/*
 * Counts completed activities for the progress shown on a section.
 */
import { CoreCourseModuleCompletionStatus, type CourseModuleRecord } from '../../services/types';

export interface SectionCompletion {
    done: number;
    total: number;
}

/** How many of the activities the user has completed. Nothing when the site follows none of them. */
export function countCompletion(modules: CourseModuleRecord[]): SectionCompletion | undefined {
    // A state is required, while tracking and visibility exclude only by an explicit 0 or false.
    // Of five activities, one untracked and one not visible to the user, two complete ones give
    // done 2 and total 3.
    const tracked = modules.filter(
        ({ completiondata, uservisible }) =>
            completiondata?.tracking !== 0 &&
            completiondata?.state !== undefined &&
            completiondata.istrackeduser !== false &&
            uservisible !== false,
    );
    const done = tracked.filter(({ completiondata }) => isDone(completiondata?.state));

    return tracked.length ? { done: done.length, total: tracked.length } : undefined;
}

/**
 * Any other state isn't done, though it counts in the total.
 */
function isDone(state?: CoreCourseModuleCompletionStatus): boolean {
    return (
        state === CoreCourseModuleCompletionStatus.COMPLETION_COMPLETE ||
        state === CoreCourseModuleCompletionStatus.COMPLETION_COMPLETE_PASS
    );
}
