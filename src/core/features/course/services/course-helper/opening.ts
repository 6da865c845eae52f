/*
 * Finds modules and courses and opens them, for the current account or another one on the device.
 * A module id is first resolved to its course and section, then to the full record, and closed
 * modules are explained through the course that lists them. For the current account the activity's
 * own action runs; otherwise, or without an action, the course page opens with the module in its
 * parameters. Course lookups prefer the user's own courses and fall back to what the site tells
 * about the course. Loading indicators are dismissed before the next page opens.
 */
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { promiseWorks } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { CoreCourse } from '../course';
import { CoreCourseModuleDelegate } from '../module-delegate';
import type { CourseAnyRecord, CourseModuleRecord, PageParams } from '../types';
import { explainMissingModule, readOpenedModule } from './closed';
import { canUserViewModule } from './visibility';

export interface NavigateToModuleOptions {
    /**
     * Used only together with sectionId. If either is missing, both are looked up.
     */
    courseId?: number;

    /** With the course's id it spares a question to the site. */
    sectionId?: number;
    /**
     * Handed on to the module lookup.
     */
    modName?: string;
    /**
     * Read only by navigateToModuleByInstance, which otherwise drops modName before it goes on.
     */
    useModNameToGetModule?: boolean;
    /**
     * Goes to the module's action, or into the parameters of the course page when that opens
     * instead.
     */
    modNavOptions?: NavigationOptions;

    /** The current site unless given. */
    siteId?: string;
}

export interface CourseGuestAccessInfo {
    guestAccess: boolean;
    /**
     * Stays undefined when the guest method was not asked about or could not be read.
     */
    passwordRequired?: boolean;
}

/** Opens a module from anywhere: on its own screen, or in its course when it belongs to another account. */
export async function navigateToModule(moduleId: number, options: NavigateToModuleOptions = {}): Promise<void> {
    const siteId = options.siteId || CoreSites.getCurrentSiteId();
    const modal = await CoreDomUtils.showModalLoading();
    // Holds the opening until the loading indicator is gone, and stays undefined when the module
    // has no action to run here.
    let openModuleNow: (() => void | Promise<void>) | undefined;

    try {
        const site = await CoreSites.getSite(siteId);
        const module = await findModule(moduleId, options, siteId);
        const { course: courseId, section: sectionId } = module;

        // Handler data is made only for the current account, since the action opens a screen in
        // the account that is in use.
        if (CoreSites.isCurrentSite(site.getId())) {
            module.handlerData = await CoreCourseModuleDelegate.getModuleDataFor(
                module.modname,
                module,
                courseId,
                sectionId,
                false,
            );
            const { handlerData } = module;
            // A module without an action leaves this undefined, which sends the user to the course
            // below.
            openModuleNow =
                handlerData?.action &&
                (() => handlerData.action?.(new Event('click'), module, courseId, options.modNavOptions));
        }

        if (!openModuleNow) {
            // Dismissed before the course opens, because that step shows a loading indicator of
            // its own. The dismissal in the finally block then comes a second time.
            await modal.dismiss();
            await openInCourse(module, courseId, sectionId, site.getId(), site.getSiteHomeId(), options.modNavOptions);
        }
    } catch (error) {
        void CoreDomUtils.showErrorModalDefault(error, 'core.course.errorgetmodule', true);
    } finally {
        await modal.dismiss();
    }

    // Runs after the finally block, so the new screen doesn't open beneath the loading indicator.
    // After an error there is nothing to run, unless it came once this was set.
    await openModuleNow?.();
}

export async function navigateToModuleByInstance(
    instanceId: number,
    modName: string,
    options: NavigateToModuleOptions = {},
): Promise<void> {
    await CoreDomUtils.tryWhileLoading(async () => {
        const module = await CoreCourse.getModuleBasicInfoByInstance(instanceId, modName, { siteId: options.siteId });
        // Not awaited, as navigateToModule shows its own loading and its own errors. The course
        // comes from the module that was found and replaces one in the options, while a given
        // sectionId is kept.
        void navigateToModule(module.id, {
            ...options,
            courseId: module.course,
            modName: options.useModNameToGetModule ? modName : undefined,
        });
    }, 'core.course.errorgetmodule');
}

/** Starts what a tap on the module does. Returns false when that is nothing. */
export async function openModule(
    module: CourseModuleRecord,
    courseId: number,
    options: { sectionId?: number; modNavOptions?: NavigationOptions } = {},
): Promise<boolean> {
    // A record that came through the address has lost its functions.
    if (!module.handlerData?.action) {
        // The result is stored on the record, so a second opening finds the action and skips this
        // step.
        module.handlerData = await CoreCourseModuleDelegate.getModuleDataFor(
            module.modname,
            module,
            courseId,
            options.sectionId,
            false,
        );
    }
    if (!module.handlerData?.action) {
        return false;
    }

    // Not awaited, so true means that the opening has started and not that it succeeded. Animation
    // is off unless modNavOptions turns it on.
    void module.handlerData.action(new Event('click'), module, courseId, { animated: false, ...options.modNavOptions });

    return true;
}

/** The course, and whether the user is in it. */
export async function getCourse(
    courseId: number,
    siteId = CoreSites.getCurrentSiteId(),
): Promise<{ enrolled: boolean; course: CourseAnyRecord }> {
    // Any failure to read the user's own course leads to the general lookup, and the user then
    // counts as not enrolled. If that lookup fails too, the call rejects.
    try {
        const course = await CoreCourses.getUserCourse(courseId, false, siteId);

        return { enrolled: true, course };
    } catch {
        const course = await CoreCourses.getCourseByField('id', courseId, siteId);

        return { enrolled: false, course };
    }
}

export async function getAndOpenCourse(courseId: number, params?: PageParams, siteId?: string): Promise<void> {
    const modal = await CoreDomUtils.showModalLoading();

    let course: CourseAnyRecord;
    try {
        ({ course } = await getCourse(courseId, siteId));
    } catch {
        // The course's page tells what is wrong.
        course = { id: courseId };
    } finally {
        // The loading indicator goes away before the course page opens, whether or not the course
        // could be read.
        await modal.dismiss();
    }

    await openCourse(course, { params, siteId });
}

export async function openCourse(course: CourseAnyRecord, options: NavigationOptions = {}): Promise<void> {
    // No siteId means the current site. Only another account needs the navigation with a site id
    // below.
    if (!options.siteId || CoreSites.isCurrentSite(options.siteId)) {
        return CoreCourse.openCourse(course, options);
    }

    // The course is written last, so the full record replaces a course that was already in the
    // parameters, such as one with just an id.
    await CoreNavigator.navigateToSitePath(`course/${course.id}`, {
        ...options,
        params: { ...options.params, course },
    });
}

/** Whether the course lets the user read it, whatever the reason. */
export function userHasAccessToCourse(courseId: number): Promise<boolean> {
    // Online the cache is switched off in both directions of use, so that an old copy can't stand
    // in for access that has ended. Offline a stored copy is the only evidence there is.
    const preSets = CoreNetwork.isOnline()
        ? { getFromCache: false, emergencyCache: false }
        : { getCacheUsingCacheKey: true };

    return promiseWorks(CoreCourse.getSections(courseId, true, true, preSets, undefined, false));
}

export async function courseUsesGuestAccessInfo(
    courseId: number,
    siteId = CoreSites.getCurrentSiteId(),
): Promise<CourseGuestAccessInfo> {
    // Somebody who is in the course or can read it needs no guest access, so the enrolment methods
    // are asked about only when both reads fail.
    if (
        (await promiseWorks(CoreCourses.getUserCourse(courseId, false, siteId))) ||
        (await promiseWorks(CoreCourses.getCourse(courseId, siteId)))
    ) {
        return { guestAccess: false };
    }

    try {
        const methods = await CoreCourses.getCourseEnrolmentMethods(courseId, siteId);
        // A site may offer several methods, and only the one of type "guest" matters here.
        const method = methods.find(({ type }) => type === 'guest');
        if (!method) {
            return { guestAccess: false };
        }

        const { status, passwordrequired } = await CoreCourses.getCourseGuestEnrolmentInfo(method.id, siteId);

        // The method must be open, and a password is acceptable only if the app can check it. With
        // status true, a required password and no way to check it, this gives guestAccess false
        // and passwordRequired true.
        return {
            guestAccess: status && (!passwordrequired || CoreCourses.isValidateGuestAccessPasswordAvailable()),
            passwordRequired: passwordrequired,
        };
    } catch {
        // Failing to read the methods counts as no guest access, so callers don't have to handle
        // an error.
        return { guestAccess: false };
    }
}

/** Rejects with what the course says about the module if it isn't open to the user. */
async function findModule(
    moduleId: number,
    { courseId, sectionId, modName }: NavigateToModuleOptions,
    siteId: string,
): Promise<CourseModuleRecord> {
    // Both ids are needed to skip the question. A course without a section is looked up again, and
    // the answer replaces both.
    if (!courseId || !sectionId) {
        // A cached answer is enough here, as a module's place is all that is taken from it. If the
        // site refuses, the user's courses are searched instead.
        const info = await CoreCourse.getModuleBasicInfo(moduleId, {
            siteId,
            readingStrategy: ReadingStrategy.PREFER_CACHE,
        }).catch(error => findClosedModule(moduleId, siteId, error));
        ({ course: courseId, section: sectionId } = info);
    }

    const place = { id: moduleId, course: courseId, section: sectionId };
    const module = await CoreCourse.getModule(moduleId, courseId, sectionId, false, false, siteId, modName).catch(
        async error => {
            // The explanation is awaited and then thrown, so the caller gets a rejection either
            // way and never a missing module.
            throw await explainMissingModule(error, place, siteId);
        },
    );

    // A module may be listed and still closed. Such a record is not returned as it is but goes
    // through readOpenedModule first.
    return canUserViewModule(module) ? module : readOpenedModule(module, siteId);
}

/** The site doesn't say in which course a closed module is. But the course lists it. */
async function findClosedModule(moduleId: number, siteId: string, refusal: unknown): Promise<CourseModuleRecord> {
    // Searching every course makes sense only after a refusal. Other errors, such as a lost
    // connection, are passed on unchanged.
    if (!isRefusedBySite(refusal)) {
        throw refusal;
    }

    const courses = await CoreCourses.getUserCourses(true, siteId);

    // The courses are asked at the same time and the first one that knows the module wins. If none
    // does, or there are no courses, the original refusal is thrown and not the collected errors
    // of the search.
    return Promise.any(
        courses.map(({ id }) => CoreCourse.getModule(moduleId, id, undefined, false, false, siteId)),
    ).catch(() => {
        throw refusal;
    });
}

async function openInCourse(
    module: CourseModuleRecord,
    courseId: number,
    sectionId: number | undefined,
    siteId: string,
    siteHomeId: number,
    modNavOptions?: NavigationOptions,
): Promise<void> {
    // The course is just an id at first; openCourse puts the full record in its place where it
    // navigates by itself.
    const params = { course: { id: courseId }, module, sectionId, modNavOptions };

    // The site home has a page of its own. Its code is imported only when the module belongs
    // there, so other openings don't load it.
    if (courseId === siteHomeId) {
        const [{ CoreSiteHome }, { CoreSiteHomeHomeHandlerService }] = await Promise.all([
            import('@core/features/sitehome/services/sitehome'),
            import('@core/features/sitehome/services/handlers/sitehome-home'),
        ]);

        // If the site home isn't available to this account, the code goes on to open it like an
        // ordinary course.
        if (await CoreSiteHome.isAvailable(siteId)) {
            await CoreNavigator.navigateToSitePath(CoreSiteHomeHomeHandlerService.PAGE_NAME, { params, siteId });

            return;
        }
    }

    await getAndOpenCourse(courseId, params, siteId);
}
