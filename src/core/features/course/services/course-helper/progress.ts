import type { CourseAnyRecord } from '../types';

/** The progress to show, in per cent. Nothing when the site doesn't follow the user's. */
export function getCourseProgress(course?: CourseAnyRecord): number | undefined {
    const progress = course?.progress;

    return typeof progress === 'number' && progress >= 0 && course?.completionusertracked !== false
        ? progress
        : undefined;
}
