import { ReadingStrategy } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { MISSING_MODULE_ERROR_CODES } from '@core/site-protocol/errors';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { CoreCourse, CoreCourseProvider } from '../course';
import type { CourseModuleRecord } from '../types';
import { removeFilesAndAnswers } from './module-downloads';

/** Removes what no activity of the course leads to: pictures of its descriptions, and activities that are no longer in it. */
export async function removeCourseRemains(courseId: number, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
    const modules = await findFormerModules(courseId, siteId);
    if (siteId === CoreSites.getCurrentSiteId()) {
        await allPromises(modules.map(module => removeFilesAndAnswers(module, courseId)));
    }

    // Last: what an activity needs as well stays.
    await removeSectionPictures(courseId, siteId);
}

export async function removeSectionPictures(courseId: number, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
    await CoreFilepool.removeFilesByComponent(siteId, CoreCourseProvider.COMPONENT, courseId);
    await CoreFilepool.storePackageStatus(siteId, CoreConstants.NOT_DOWNLOADED, CoreCourseProvider.COMPONENT, courseId);
}

/** Removes activities that were deleted on the site. Others may only be hidden for now. */
export async function removeDeletedModules(courseId: number, siteId: string): Promise<void> {
    const modules = await findFormerModules(courseId, siteId);

    await allPromises(
        modules.map(async module => {
            if ((await isDeletedOnSite(module.id, siteId)) && siteId === CoreSites.getCurrentSiteId()) {
                await removeFilesAndAnswers(module, courseId);
            }
        }),
    );
}

/** What is downloaded of the course and isn't in it any more, as far as the device knows. */
async function findFormerModules(courseId: number, siteId: string): Promise<CourseModuleRecord[]> {
    const packages = await CoreFilepool.getStoredPackages(siteId);
    const sections = await CoreCourse.getSections(courseId, false, true, { omitExpires: true }, siteId);
    const ids = new Set(CoreCourse.getSectionsModules(sections).map(({ id }) => id));
    const options = { readingStrategy: ReadingStrategy.ONLY_CACHE, siteId };
    const others = await Promise.all(
        packages
            .filter(({ component }) => component !== CoreCourseProvider.COMPONENT)
            .map(({ componentId }) => Number(componentId))
            .filter(id => id && !ids.has(id))
            .map(id => ignoreErrors(CoreCourse.getModuleBasicInfo(id, options))),
    );

    return others.flatMap(info =>
        info?.course === courseId
            ? [{ id: info.id, name: info.name, modname: info.modname } as CourseModuleRecord]
            : [],
    );
}

async function isDeletedOnSite(moduleId: number, siteId: string): Promise<boolean> {
    try {
        await CoreCourse.getModuleBasicInfo(moduleId, { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId });

        return false;
    } catch (error) {
        return MISSING_MODULE_ERROR_CODES.includes((error as { errorcode?: string } | undefined)?.errorcode ?? '');
    }
}
