import type { CourseBlock } from '@core/features/course/services/types';
import type { EnrolledCourseRecord } from '@core/features/courses/services/types';
import { CoreCoursesHelper } from '@core/features/courses/services/courses-helper';
import { CoreTextUtils } from '@core/services/utils/text';

export type BlockConfig = NonNullable<CourseBlock['configsRecord']>;

/** Groups of courses, in the order in which they are offered. */
export const GROUPS = [
    'allincludinghidden',
    'all',
    'inprogress',
    'future',
    'past',
    'favourite',
    'hidden',
    'custom',
] as const;

export type Group = (typeof GROUPS)[number];

/** Courses that have a value in a field that the site has added to them. */
export interface CustomFilter {
    name: string;
    value: string;
}

/** Which groups the site offers. Whether it knows stars and hidden courses, the first course tells. */
export function getOfferedGroups(
    config: BlockConfig | undefined,
    [course]: EnrolledCourseRecord[],
): Record<Group, boolean> {
    const isOn = (name: string): boolean => !config || config[`displaygrouping${name}`]?.value === '1';

    return {
        allincludinghidden: isOn('allincludinghidden'),
        all: isOn('all'),
        inprogress: isOn('inprogress'),
        past: isOn('past'),
        future: isOn('future'),
        favourite: course.isfavourite !== undefined && (isOn('starred') || isOn('favourites')),
        hidden: (!!config && isOn('allincludinghidden')) || (course.hidden !== undefined && isOn('hidden')),
        custom: !!config && isOn('customfield') && !!config['customfieldsexport']?.value,
    };
}

export function getCustomFilters(config?: BlockConfig): CustomFilter[] {
    const filters = CoreTextUtils.parseJSON<unknown>(String(config?.['customfieldsexport']?.value ?? ''), []);

    return Array.isArray(filters) ? filters : [];
}

/** "summary" is an older name of the list. */
export function getOfferedLayouts(layouts: string[]): string[] {
    const names = layouts.filter(Boolean).map(name => (name === 'summary' ? 'list' : name));

    return names.length ? [...new Set(names)] : ['list'];
}

/** How many days a course counts as under way before its start and after its end. */
export interface GracePeriod {
    before: number;
    after: number;
}

/** The courses of one of the app's own groups. */
export function getCoursesOfGroup(
    group: string,
    courses: EnrolledCourseRecord[],
    { before, after }: GracePeriod,
): EnrolledCourseRecord[] {
    return courses.filter(course => {
        const isPast = (): boolean => CoreCoursesHelper.isPastCourse(course, after);
        const isFuture = (): boolean => CoreCoursesHelper.isFutureCourse(course, after, before);

        switch (group) {
            case 'allincludinghidden':
                return true;
            case 'hidden':
                return !!course.hidden;
            case 'favourite':
                return !course.hidden && !!course.isfavourite;
            case 'past':
                return !course.hidden && isPast();
            case 'future':
                return !course.hidden && isFuture();
            case 'inprogress':
                return !course.hidden && !isPast() && !isFuture();
            default:
                return !course.hidden;
        }
    });
}
