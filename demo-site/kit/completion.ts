/*
 * Works out whether somebody has completed an activity, from a stored row for the user and module,
 * the grades and the rules of the module type. getCompletionState is the centre: manual activities
 * and teachers' overrides go by the row's tick, all others by the outcome of getRuleDetails. Rows
 * are added on demand by findOrAdd, so a missing row means that nothing has been done.
 * markCompletion and markViewed write to the row, but getTimeCompleted may write too, although it
 * reads like a plain getter.
 */
import { COMPLETION_STATE, COMPLETION_TRACKING } from '../../src/core/site-protocol/completion';
import { grades } from '../content/grades';
import { courses } from '../content/courses';
import type { User } from '../content/people';
import { getFormerProgress } from '../content/progress';
import type { Site } from '../site';
import type { Module } from './activities';
import { now } from './clock';
import { defineTable } from './table';

type State = (typeof COMPLETION_STATE)[keyof typeof COMPLETION_STATE];

/**
 * The tick counts only for manual activities and overrides; for the rest, completion is worked out
 * anew at each call and the row adds just the view and the time.
 */
interface Completion {
    id: number;
    cmid: number;
    user: number;
    /** Ticked off by hand. */
    marked: boolean;
    /**
     * Nothing here sets this back: taking the tick away leaves the view in place.
     */
    viewed: boolean;
    /**
     * 0 while no time has been noted; getTimeCompleted takes that as the sign to fill it in.
     */
    timecompleted: number;
    /** The teacher who changed it for the student. */
    overrideby: number | null;
}

/**
 * Former progress starts both ticked and viewed, so it completes manual activities and meets the
 * "view" rule. Rules about grades still go by the grades table.
 */
const completions = defineTable<Completion>('course_modules_completion', site =>
    getFormerProgress(site).map((row, index) => ({
        ...row,
        id: index + 1,
        marked: true,
        viewed: true,
        overrideby: null,
    })),
);

/** When somebody has opened an activity last. */
export const lastViews = defineTable<{ id: number; cmid: number; user: number; time: number }>('last_views', site =>
    getFormerProgress(site).map(({ cmid, user, timecompleted }, index) => ({
        id: index + 1,
        cmid,
        user,
        time: timecompleted,
    })),
);

/**
 * A rule that is neither done nor failed is still open. That difference lets getCompletionState
 * tell a failed activity from an unfinished one.
 */
interface RuleDetail {
    rulename: string;
    done: boolean;
    failed: boolean;
    description: string;
}

/**
 * The course's switch wins over the activity's own setting. getCompletionState doesn't look at
 * that switch, so callers who care about tracking have to ask here as well.
 */
export function getTracking(site: Site, { activity }: Module): number {
    if (!activity.completion || !site.rows(courses).get(activity.course).enablecompletion) {
        return COMPLETION_TRACKING.NONE;
    }

    return activity.completion === 'manual' ? COMPLETION_TRACKING.MANUAL : COMPLETION_TRACKING.AUTOMATIC;
}

/** What automatic completion asks for, and how far somebody is with it. */
export function getRuleDetails(site: Site, user: User, module: Module): RuleDetail[] {
    const { activity, type } = module;

    if (!activity.completion || activity.completion === 'manual') {
        return [];
    }

    // Null stands for no grade at all, so a grade of 0 still counts as received.
    const grade = site.rows(grades).first({ cmid: module.id, user: user.id })?.grade ?? null;

    // The keys alone make the rules; their values aren't read here.
    return Object.keys(activity.completion).map((rule): RuleDetail => {
        switch (rule) {
            case 'view':
                return {
                    rulename: 'completionview',
                    done: !!find(site, user, module)?.viewed,
                    failed: false,
                    description: 'View',
                };
            case 'grade':
                return {
                    rulename: 'completionusegrade',
                    done: grade !== null,
                    failed: false,
                    description: 'Receive a grade',
                };
            case 'passgrade': {
                // Without a pass mark, 0 is the mark. With a mark of 50, a grade of 40 is failed,
                // 50 is passed, and no grade leaves the rule open, neither done nor failed.
                const passed = grade !== null && grade >= (activity.gradepass ?? 0);

                return {
                    rulename: 'completionpassgrade',
                    done: passed,
                    failed: grade !== null && !passed,
                    description: 'Receive a passing grade',
                };
            }
            default:
                // The module type's answer is spread last, so it may replace the name and the
                // failed flag too. A rule that the type doesn't answer stays undone, with its own
                // name as description.
                return {
                    rulename: rule,
                    failed: false,
                    ...(type.completionRule?.(rule, activity, user, site) ?? { done: false, description: rule }),
                };
        }
    });
}

export function getCompletionState(site: Site, user: User, module: Module): State {
    const row = find(site, user, module);

    // An override beats the rules in both directions: without the tick the activity is incomplete
    // even if every rule is met.
    if (module.activity.completion === 'manual' || row?.overrideby) {
        return row?.marked ? COMPLETION_STATE.COMPLETE : COMPLETION_STATE.INCOMPLETE;
    }

    const rules = getRuleDetails(site, user, module);

    // Failure is tested before open rules, so a failing grade shows even while another rule is
    // still undone.
    if (rules.some(({ failed }) => failed)) {
        return COMPLETION_STATE.COMPLETE_FAIL;
    }
    // An activity without rules has to be caught here, or it would pass as complete because none
    // of its rules is undone.
    if (!rules.length || rules.some(({ done }) => !done)) {
        return COMPLETION_STATE.INCOMPLETE;
    }

    return rules.some(({ rulename }) => rulename === 'completionpassgrade')
        ? COMPLETION_STATE.COMPLETE_PASS
        : COMPLETION_STATE.COMPLETE;
}

/** When the activity became complete; 0 while it isn't. */
export function getTimeCompleted(site: Site, user: User, module: Module): number {
    if (getCompletionState(site, user, module) === COMPLETION_STATE.INCOMPLETE) {
        return 0;
    }

    // Rules can become met without any call to this module, so the time is noted when somebody
    // first asks. Later calls return the same time, until markCompletion sets another or clears
    // it.
    const row = findOrAdd(site, user, module);

    return (row.timecompleted ||= now());
}

export function getOverrider(site: Site, user: User, module: Module): number | null {
    return find(site, user, module)?.overrideby ?? null;
}

/** Ticks an activity off, or takes the tick away. */
export function markCompletion(site: Site, user: User, module: Module, completed: boolean, overrideby?: User): void {
    // All three fields are replaced together. A change without overrideby therefore ends an
    // earlier override, and an automatic activity goes by its rules again.
    Object.assign(findOrAdd(site, user, module), {
        marked: completed,
        timecompleted: completed ? now() : 0,
        overrideby: overrideby?.id ?? null,
    });
}

/** Every "view" function of an activity calls this: completion may depend on it. */
export function markViewed(site: Site, user: User, module: Module): void {
    findOrAdd(site, user, module).viewed = true;
    site.rows(lastViews).put({ cmid: module.id, user: user.id }, { cmid: module.id, user: user.id, time: now() });
}

function find(site: Site, user: User, module: Module): Completion | undefined {
    return site.rows(completions).first({ cmid: module.id, user: user.id });
}

/**
 * A new row has everything off, so adding one leaves the completion state as it was.
 */
function findOrAdd(site: Site, user: User, module: Module): Completion {
    return (
        find(site, user, module) ??
        site.rows(completions).add({
            cmid: module.id,
            user: user.id,
            marked: false,
            viewed: false,
            timecompleted: 0,
            overrideby: null,
        })
    );
}
