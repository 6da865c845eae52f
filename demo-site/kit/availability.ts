/*
 * Decides whether a user can open an activity and puts into words what holds it back. isOpen joins
 * the visibility of the activity and its section with the list from getRestrictions, where a
 * single reason is enough to close it.
 */
import { COMPLETION_STATE } from '../../src/core/site-protocol/completion';
import { sections } from '../content/courses';
import type { User } from '../content/people';
import type { Site } from '../site';
import { getModule, type Module } from './activities';
import { now } from './clock';
import { getCompletionState } from './completion';

/** Whether a student can open an activity: it is shown, and nothing holds it back. */
export function isOpen(site: Site, user: User, module: Module): boolean {
    const { activity } = module;
    const section = site.rows(sections).first({ course: activity.course, number: activity.section });

    // An activity whose section has no row passes the section checks: an undefined `visible` is
    // not false, and a missing `from` counts as 0.
    return (
        activity.visible !== false &&
        section?.visible !== false &&
        (section?.from ?? 0) <= now() &&
        !getRestrictions(site, user, module).length
    );
}

/** What still keeps an activity closed for somebody, in words. */
export function getRestrictions(site: Site, user: User, { activity: { restriction } }: Module): string[] {
    const reasons: string[] = [];

    // The UTC string is cut to its first 16 characters, such as "Fri, 01 May 2026", which drops
    // the time.
    if (restriction?.from && restriction.from > now()) {
        reasons.push(`It is after <strong>${new Date(restriction.from * 1000).toUTCString().slice(0, 16)}</strong>`);
    }
    if (restriction?.after) {
        const needed = getModule(site, restriction.after);

        // Any state other than INCOMPLETE lifts this restriction.
        if (getCompletionState(site, user, needed) === COMPLETION_STATE.INCOMPLETE) {
            reasons.push(`The activity <strong>${needed.activity.name}</strong> is marked complete`);
        }
    }

    return reasons;
}
