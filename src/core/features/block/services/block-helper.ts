import { Injectable } from '@angular/core';
import { CoreCourse } from '@core/features/course/services/course';
import type { CourseBlock } from '@core/features/course/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreBlockDelegate } from './block-delegate';

/** Knows which blocks a course has. */
@Injectable({ providedIn: 'root' })
export class CoreBlockHelperProvider {
    getCourseBlocks(courseId: number): Promise<CourseBlock[]> {
        return CoreCourse.getCourseBlocks(courseId);
    }

    /** Whether there is one that the app can show. False also when the site doesn't tell. */
    async hasCourseBlocks(courseId: number): Promise<boolean> {
        try {
            return CoreBlockDelegate.hasSupportedBlock(await this.getCourseBlocks(courseId));
        } catch {
            return false;
        }
    }
}

export const CoreBlockHelper = makeSingleton(CoreBlockHelperProvider);
