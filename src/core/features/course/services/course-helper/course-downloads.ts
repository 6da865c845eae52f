import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreError } from '@core/classes/errors/error';
import { CoreConstants, type DownloadStatus } from '@core/constants';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreFilterHelper } from '@core/features/filter/services/filter-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors, promiseWorks } from '@core/utils/promises';
import { CoreCourse } from '../course';
import { CoreCourseOptionsDelegate } from '../course-options-delegate';
import { CoreCourseModulePrefetchDelegate } from '../module-prefetch-delegate';
import type { CourseAnyRecord, CourseModuleRecord, CourseSectionRecord } from '../types';
import { removeCourseRemains, removeDeletedModules } from './course-remains';
import { removeFilesAndAnswers } from './module-downloads';
import { createAllSectionsSection } from './module-lists';
import { confirmDownloadSizeSection, prefetchSection } from './section-downloads';

/** The download button of a course or of a list of courses. The screen owns it; downloads change it in place. */
export interface CoursePrefetchInfo {
    status?: string;

    /** Empty for none. */
    icon?: string;

    /** Language key of the button's title. */
    statusTranslatable?: string;
    loading?: boolean;
    badge?: string;
    badgeA11yText?: string;

    /** Courses that have ended, and how many the list has. */
    count?: number;
    total?: number;

    /** Whether the last download with this button went well. */
    downloadSucceeded?: boolean;
}

/** A tab or menu entry of the course. */
export interface CourseToDownload {
    prefetch?(course: CourseAnyRecord): Promise<void>;
}

/** What is known already; the download finds out the rest. */
export interface CoursePrefetchOptions {
    sections?: CourseSectionRecord[];
    courseHandlers?: CourseToDownload[];
    menuHandlers?: CourseToDownload[];
    isGuest?: boolean;
}

export interface CoursesPrefetchProgress {
    /** Courses that have ended, well or not. */
    count: number;
    total: number;

    /** The one that has just ended; missing in the first report. */
    courseId?: number;
    success: boolean;
}

export interface CoursesPrefetchOptions {
    onProgress?(progress: CoursesPrefetchProgress): void;
}

/** Downloads under way, by site and course. */
const downloads: Record<string, Map<number, Promise<void>>> = {};

export async function determineCoursesStatus(courses: { id: number }[]): Promise<DownloadStatus | undefined> {
    const siteId = CoreSites.getCurrentSiteId();
    const statuses = await Promise.all(courses.map(({ id }) => CoreCourse.getCourseStatus(id, siteId)));

    return statuses.length
        ? statuses.reduce((status, other) => CoreFilepool.determinePackagesStatus(status, other))
        : undefined;
}

/** Always asks first. Rejects when the user declines. */
export async function confirmAndPrefetchCourse(
    data: CoursePrefetchInfo,
    course: CourseAnyRecord,
    options: CoursePrefetchOptions = {},
): Promise<void> {
    const { icon, status, statusTranslatable } = data;
    const siteId = CoreSites.getCurrentSiteId();

    Object.assign(data, {
        downloadSucceeded: false,
        icon: CoreConstants.ICON_DOWNLOADING,
        status: CoreConstants.DOWNLOADING,
        loading: true,
        statusTranslatable: 'core.downloading',
    });

    try {
        options.sections ??= await CoreCourse.getSections(course.id, false, true);
        await confirmDownloadSizeSection(course.id, undefined, options.sections, true);

        const isGuest = !!options.isGuest;
        options.courseHandlers ??= await CoreCourseOptionsDelegate.getHandlersToDisplay(course, false, isGuest);
        options.menuHandlers ??= await CoreCourseOptionsDelegate.getMenuHandlersToDisplay(course, false, isGuest);

        await prefetchCourse(course, options.sections, options.courseHandlers, options.menuHandlers, siteId);

        data.downloadSucceeded = true;
        data.loading = false;
    } catch (error) {
        Object.assign(data, { icon, status, statusTranslatable, loading: false });

        throw error;
    }
}

/** Rejects with the first failure in the list's order, once all courses have ended. */
export async function confirmAndPrefetchCourses(
    courses: CourseAnyRecord[],
    options: CoursesPrefetchOptions = {},
): Promise<void> {
    const siteId = CoreSites.getCurrentSiteId();
    await CoreDomUtils.showConfirm(
        Translate.instant('core.areyousure'),
        Translate.instant('core.courses.downloadcourses'),
    );

    const total = courses.length;
    let count = 0;
    options.onProgress?.({ count, total, success: true });

    await allPromises(
        courses.map(async course => {
            let success = false;

            try {
                await prefetchWholeCourse(course, siteId);
                success = true;
            } finally {
                count++;
                options.onProgress?.({ count, total, courseId: course.id, success });
            }
        }),
    );
}

async function prefetchWholeCourse(course: CourseAnyRecord, siteId: string): Promise<void> {
    const [sections, courseHandlers, menuHandlers] = await Promise.all([
        CoreCourse.getSections(course.id, false, true),
        CoreCourseOptionsDelegate.getHandlersToDisplay(course, false),
        CoreCourseOptionsDelegate.getMenuHandlersToDisplay(course, false),
    ]);

    await prefetchCourse(course, sections, courseHandlers, menuHandlers, siteId);
}

/** Downloads the list and shows on its button how far it is. */
export async function prefetchCourses(courses: CourseAnyRecord[], data: CoursePrefetchInfo): Promise<void> {
    Object.assign(data, { loading: true, icon: CoreConstants.ICON_DOWNLOADING, badge: '' });

    try {
        await confirmAndPrefetchCourses(courses, {
            onProgress: progress => {
                data.badge = `${progress.count} / ${progress.total}`;
                data.badgeA11yText = Translate.instant('core.course.downloadcoursesprogressdescription', progress);
                data.count = progress.count;
                data.total = progress.total;
            },
        });
        data.icon = CoreConstants.ICON_OUTDATED;
    } finally {
        data.loading = false;
        data.badge = '';
    }
}

/** Downloads a whole course, or joins its download. A course that fails keeps the status it had. */
export function prefetchCourse(
    course: CourseAnyRecord,
    sections: CourseSectionRecord[],
    courseHandlers: CourseToDownload[],
    menuHandlers: CourseToDownload[],
    siteId = CoreSites.getCurrentSiteId(),
): Promise<void> {
    const siteDownloads = (downloads[siteId] ??= new Map());
    const known = siteDownloads.get(course.id);
    if (known) {
        return known;
    }

    const download = downloadCourse(course, sections, [...courseHandlers, ...menuHandlers], siteId).finally(() =>
        siteDownloads.delete(course.id),
    );
    siteDownloads.set(course.id, download);

    return download;
}

/** The course's download under way on the current site. */
export function getCourseDownloadPromise(courseId: number): Promise<void> | undefined {
    return downloads[CoreSites.getCurrentSiteId()]?.get(courseId);
}

export async function initPrefetchCoursesIcons(
    courses: { id: number }[] | undefined,
    data: CoursePrefetchInfo,
): Promise<CoursePrefetchInfo> {
    if (!courses?.length) {
        data.icon = '';

        return data;
    }

    const info = getCoursesPrefetchStatusInfo((await determineCoursesStatus(courses)) ?? '');
    if (info.loading) {
        // The list's button runs no download, only some of its courses do.
        info.icon = CoreConstants.ICON_NOT_DOWNLOADED;
    }

    return info;
}

export async function getCourseStatusIconAndTitle(courseId: number, siteId?: string): Promise<CoursePrefetchInfo> {
    return getCoursePrefetchStatusInfo(await CoreCourse.getCourseStatus(courseId, siteId));
}

export function getCoursePrefetchStatusInfo(status: string): CoursePrefetchInfo {
    return getPrefetchInfo(status, 'core.course.refreshcourse', 'core.course.downloadcourse');
}

export function getCoursesPrefetchStatusInfo(status: string): CoursePrefetchInfo {
    return getPrefetchInfo(status, 'core.courses.refreshcourses', 'core.courses.downloadcourses');
}

/** @param trustDownload Whether what is downloaded counts as up to date. */
export function getPrefetchStatusIcon(status: string, trustDownload = false): string {
    switch (status) {
        case CoreConstants.NOT_DOWNLOADED:
            return CoreConstants.ICON_NOT_DOWNLOADED;
        case CoreConstants.OUTDATED:
            return CoreConstants.ICON_OUTDATED;
        case CoreConstants.DOWNLOADED:
            return trustDownload ? CoreConstants.ICON_DOWNLOADED : CoreConstants.ICON_OUTDATED;
        default:
            return CoreConstants.ICON_DOWNLOADING;
    }
}

/** Whether the device keeps something of the course, however little. */
export async function hasCourseFiles(courseId: number): Promise<boolean> {
    const siteId = CoreSites.getCurrentSiteId();
    const modules = await ignoreErrors(getKnownModules(courseId), []);
    const answers = await Promise.all(
        modules.map(async ({ id, modname }) => {
            const component = CoreCourseModulePrefetchDelegate.getPrefetchHandlerFor(modname)?.component;

            return (
                !!component &&
                ((await CoreFilepool.getPackageStatus(siteId, component, id)) !== CoreConstants.NOT_DOWNLOADED ||
                    (await promiseWorks(CoreFilepool.componentHasFiles(siteId, component, id))))
            );
        }),
    );

    return answers.includes(true);
}

/** Removes as much as it can. Rejects with the names of the activities that are left. */
export async function deleteCourseFiles(courseId: number): Promise<void> {
    const siteId = CoreSites.getCurrentSiteId();
    const modules = await getKnownModules(courseId);
    // Activities are removed for the account in use.
    if (siteId !== CoreSites.getCurrentSiteId()) {
        throw new CoreCanceledError();
    }

    const failures = await Promise.all(
        modules.map(async module => {
            const isRemoved = await promiseWorks(removeFilesAndAnswers(module, courseId));

            return isRemoved ? [] : [await getPlainName(module.name)];
        }),
    );
    const names = failures.flat();

    if (names.length) {
        throw new CoreError(
            Translate.instant('core.course.errordeletingactivities', {
                names: CoreTextUtils.escapeHTML(names.join(', ')),
            }),
        );
    }

    await removeCourseRemains(courseId, siteId);
    await CoreCourse.setCourseStatus(courseId, CoreConstants.NOT_DOWNLOADED, siteId);
}

/** As the device knows them: what was downloaded is among them, and no connection is needed. */
async function getKnownModules(courseId: number): Promise<CourseModuleRecord[]> {
    return CoreCourse.getSectionsModules(await CoreCourse.getSections(courseId, false, true, { omitExpires: true }));
}

async function downloadCourse(
    course: CourseAnyRecord,
    sections: CourseSectionRecord[],
    entries: CourseToDownload[],
    siteId: string,
): Promise<void> {
    // Modules are downloaded for the account in use.
    if (siteId !== CoreSites.getCurrentSiteId()) {
        throw new CoreCanceledError();
    }

    await CoreCourse.setCourseStatus(course.id, CoreConstants.DOWNLOADING, siteId);

    try {
        await allPromises([
            prefetchSection(createAllSectionsSection(), course.id, sections),
            ...entries.map(entry => entry.prefetch?.(course)),
            // What the course's own page reads.
            CoreCourses.getCoursesByField('id', course.id, siteId),
            ignoreErrors(CoreCourse.getActivitiesCompletionStatus(course.id, siteId)),
            CoreFilterHelper.getFilters('course', course.id, { courseId: course.id }, siteId),
        ]);
        await ignoreErrors(removeDeletedModules(course.id, siteId));
    } catch (error) {
        await CoreCourse.setCoursePreviousStatus(course.id, siteId);

        throw error;
    }

    await CoreCourse.setCourseStatus(course.id, CoreConstants.DOWNLOADED, siteId);
}

function getPrefetchInfo(status: string, refreshKey: string, downloadKey: string): CoursePrefetchInfo {
    const isDownloading = status === CoreConstants.DOWNLOADING;

    return {
        status,
        icon: getPrefetchStatusIcon(status),
        statusTranslatable: isDownloading
            ? 'core.downloading'
            : status === CoreConstants.DOWNLOADED
              ? refreshKey
              : downloadKey,
        loading: isDownloading,
    };
}
