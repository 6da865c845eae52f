import { courses, enrolments, guests, SITE_HOME_ID, type Course, type Role } from '../content/courses';
import type { User } from '../content/people';
import type { Site } from '../site';
import { getModule, type Module } from './activities';
import { isOpen } from './availability';
import { noPermission, refusal } from './errors';

const capabilities = new Map<string, Role[]>();

/** Says which roles may do something. What nobody has declared is left to administrators. */
export function defineCapabilities(declared: Record<string, Role[]>): void {
    for (const [name, roles] of Object.entries(declared)) {
        capabilities.set(name, roles);
    }
}

export function getRole(site: Site, user: User, courseId: number): Role | undefined {
    return site.rows(enrolments).first({ user: user.id, course: courseId })?.role;
}

/** Whether somebody teaches a course, or runs the site. Teachers see what is hidden. */
export function isTeacher(site: Site, user: User, courseId: number): boolean {
    return user.isAdmin || getRole(site, user, courseId) === 'editingteacher';
}

export function can(site: Site, user: User, capability: string, courseId: number): boolean {
    const role = getRole(site, user, courseId);

    return user.isAdmin || (!!role && !!capabilities.get(capability)?.includes(role));
}

/** Fails the way the site refuses those who may not do something. */
export function requireCapability(site: Site, user: User, capability: string, courseId: number): void {
    if (!can(site, user, capability, courseId)) {
        throw noPermission(capability);
    }
}

export function canAccessCourse(site: Site, user: User, courseId: number): boolean {
    const course = site.rows(courses).find(courseId);

    if (!course) {
        return false;
    }

    return (
        courseId === SITE_HOME_ID ||
        isTeacher(site, user, courseId) ||
        (course.visible && (!!getRole(site, user, courseId) || isGuest(site, user, course)))
    );
}

/** Guests give the course's password once. */
function isGuest(site: Site, user: User, { id, guestAccess }: Course): boolean {
    return !!guestAccess && (!guestAccess.password || !!site.rows(guests).first({ course: id, user: user.id }));
}

/** A course that the user may open. Fails the way the site refuses others. */
export function getCourseFor(site: Site, user: User, courseId: number): Course {
    const course = site.rows(courses).get(courseId);

    if (!canAccessCourse(site, user, courseId)) {
        throw refusal('requireloginerror', 'Course or activity not accessible. (Not enrolled)');
    }

    return course;
}

/** An activity that the user may open. Fails the way the site refuses others. */
export function getModuleFor(site: Site, user: User, moduleId: number): Module {
    const module = getModule(site, moduleId);
    getCourseFor(site, user, module.activity.course);

    if (!isTeacher(site, user, module.activity.course) && !isOpen(site, user, module)) {
        throw refusal('requireloginerror', 'Course or activity not accessible. (Activity is hidden)');
    }

    return module;
}
