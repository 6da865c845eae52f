import { CoreTimeUtils } from '@core/services/utils/time';
import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import type { FormatTypeHandler } from '../../services/format-delegate';
import type { CourseAnyRecord, CourseSectionRecord } from '../../services/types';

const SECONDS_OF_WEEK = 7 * 24 * 60 * 60;

/** Courses by weeks: the first section is general, each other one is a week from the course's start on. */
@Injectable({ providedIn: 'root' })
export class CoreCourseFormatWeeksHandlerService implements FormatTypeHandler {
    name = 'CoreCourseFormatWeeks';
    format = 'weeks';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    getSectionHightlightedName(): string {
        return Translate.instant('core.course.thisweek');
    }

    /** Nothing before the course begins and after its last week. */
    async getCurrentSection(
        course: CourseAnyRecord,
        sections: CourseSectionRecord[],
    ): Promise<CourseSectionRecord | undefined> {
        const start = Number(course.startdate);
        const elapsed = CoreTimeUtils.now() / 1000 - start;
        if (!start || elapsed < 0) {
            return undefined;
        }

        const week = Math.floor(elapsed / SECONDS_OF_WEEK) + 1;

        return sections.find(({ section }) => section === week);
    }
}

export const CoreCourseFormatWeeksHandler = makeSingleton(CoreCourseFormatWeeksHandlerService);
