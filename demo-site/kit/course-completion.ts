/*
 * Decides whether a student has completed a course and describes each criterion behind that
 * answer. The criteria are those set by defineCourseCriteria or, failing that, one for each
 * tracked activity of the course. describeCourseCompletion turns them into records of one common
 * shape, then joins their results by "any" or "all". Definitions live in a map of this module and
 * are shared by all sites in the process, while students' own declarations are rows of one site.
 */
import {
    COMPLETION_STATE,
    COMPLETION_TRACKING,
    COURSE_COMPLETION_AGGREGATION,
    COURSE_COMPLETION_CRITERIA,
} from '../../src/core/site-protocol/completion';
import type { User } from '../content/people';
import type { Site } from '../site';
import { getModules, type Module } from './activities';
import { getCompletionState, getTimeCompleted, getTracking } from './completion';
import { getCourseTotal } from './gradebook';
import { defineTable } from './table';

/** Something that a course asks for: an activity by its module id, a grade, or the student's own word. */
type Criterion = { cmid: number } | { grade: number } | 'self';

interface CourseCriteria {
    /** Whether one of them is enough. */
    isAnyEnough?: boolean;
    criteria: Criterion[];
}

/**
 * Keyed by course id; defining a course again replaces its criteria as a whole.
 */
const defined = new Map<number, CourseCriteria>();

/** Says what makes a course complete. Others ask for everything that can be ticked off in them. */
export function defineCourseCriteria(courseId: number, criteria: CourseCriteria): void {
    defined.set(courseId, criteria);
}

/** Students who have declared a course complete. */
export const selfCompletions = defineTable<{ id: number; course: number; user: number; time: number }>(
    'course_completion_crit_compl',
);

export function describeCourseCompletion(site: Site, courseId: number, student: User) {
    const modules = getModules(site, courseId);
    // Derived criteria carry no isAnyEnough, so all of them are needed. Untracked activities must
    // stay out: one without completion settings is always incomplete and would keep the course
    // open for good.
    const { criteria, isAnyEnough } = defined.get(courseId) ?? {
        criteria: modules
            .filter(module => getTracking(site, module) !== COMPLETION_TRACKING.NONE)
            .map(({ id }) => ({ cmid: id })),
    };
    const completions = criteria.map(criterion => {
        // This test has to come first, because the "in" below throws on a string.
        if (criterion === 'self') {
            return describeSelfCompletion(site, courseId, student);
        }
        if ('grade' in criterion) {
            return describeGrade(site, courseId, student, criterion.grade);
        }

        // A criterion must name a module of this course. Otherwise find() gives undefined and
        // describeActivity throws.
        return describeActivity(
            site,
            student,
            modules.find(({ id }) => id === criterion.cmid)!,
        );
    });

    // The length is tested because every() is true for an empty list, which would complete a
    // course that asks for nothing. With one of two criteria done, the course is complete under
    // "any" and not under "all".
    return {
        completed:
            completions.length > 0 &&
            (isAnyEnough
                ? completions.some(({ complete }) => complete)
                : completions.every(({ complete }) => complete)),
        aggregation: isAnyEnough ? COURSE_COMPLETION_AGGREGATION.ANY : COURSE_COMPLETION_AGGREGATION.ALL,
        completions,
    };
}

/**
 * Undefined means that nothing was defined, so the criteria are derived from the activities.
 */
export function getCourseCriteria(courseId: number): Criterion[] | undefined {
    return defined.get(courseId)?.criteria;
}

function describeSelfCompletion(site: Site, course: number, student: User) {
    // The row itself is the declaration, so completeness is tested against null and not by the
    // value of the time.
    const time = site.rows(selfCompletions).first({ course, user: student.id })?.time ?? null;

    return {
        type: COURSE_COMPLETION_CRITERIA.SELF,
        title: 'Self completion',
        ...describeState(time !== null, time),
        details: {
            type: 'Self completion',
            criteria: 'Self completion',
            requirement: 'Marking yourself complete',
            status: '',
        },
    };
}

function describeGrade(site: Site, courseId: number, student: User, wanted: number) {
    // A student without a total counts as having 0. With 50 wanted, a total of 49.5 shows as
    // "49.50" and isn't enough, while exactly 50 is. No time is known for this criterion, hence
    // the null.
    const total = getCourseTotal(site, courseId, student) ?? 0;

    return {
        type: COURSE_COMPLETION_CRITERIA.GRADE,
        title: 'Grade',
        ...describeState(total >= wanted, null),
        details: {
            type: 'Course grade',
            criteria: `${wanted.toFixed(2)}`,
            requirement: `${wanted.toFixed(2)} or more`,
            status: total.toFixed(2),
        },
    };
}

function describeActivity(site: Site, student: User, module: Module) {
    const { activity, id, type } = module;
    // Every state but INCOMPLETE counts, so an activity finished with a failing grade meets the
    // criterion too.
    const isComplete = getCompletionState(site, student, module) !== COMPLETION_STATE.INCOMPLETE;

    // getTimeCompleted says 0 for "not yet", which becomes null here. For a complete activity it
    // may also store the time.
    return {
        type: COURSE_COMPLETION_CRITERIA.ACTIVITY,
        title: 'Activity completion',
        ...describeState(isComplete, getTimeCompleted(site, student, module) || null),
        details: {
            type: type.name,
            criteria: `<a href="${site.url}/mod/${type.name}/view.php?id=${id}">${activity.name}</a>`,
            requirement: activity.completion === 'manual' ? '' : 'Achieving the conditions of the activity',
            status: '',
        },
    };
}

/**
 * A constant may stand below its users here, since they run only after the module has loaded.
 */
const describeState = (complete: boolean, timecompleted: number | null) => ({
    status: complete ? 'Yes' : 'No',
    complete,
    timecompleted,
});
