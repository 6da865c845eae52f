/*
 * Removes the stored data of modules, either straight away or after asking the user. Both ways end
 * in the same function, which clears the modules first and then decides whether the pictures of
 * the sections may go as well.
 */
import { CoreDomUtils } from '@core/services/utils/dom';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import type { CourseModuleRecord } from '../types';
import { confirmDeletion } from './confirm-deletion';
import { getCourseDownloadPromise, hasCourseFiles } from './course-downloads';
import { removeSectionPictures } from './course-remains';
import { removeFilesAndAnswers } from './module-downloads';

/** Removes activities from the device. With the last one of the course go the pictures of its sections. */
export async function removeModulesStoredData(modules: CourseModuleRecord[], courseId: number): Promise<void> {
    // Has to end before the check below, which would otherwise still find the files of these
    // modules. If a removal fails, the pictures stay.
    await allPromises(modules.map(module => removeFilesAndAnswers(module, courseId)));

    // A running download of the course keeps the pictures, since it may still need them. The files
    // are looked up only when no such download runs.
    if (!getCourseDownloadPromise(courseId) && !(await hasCourseFiles(courseId))) {
        // The activities are already gone at this point, so a failure with the pictures is not
        // reported as a failed removal.
        await ignoreErrors(removeSectionPictures(courseId));
    }
}

/** Shows what goes wrong. */
export async function confirmAndRemoveFiles(module: CourseModuleRecord, courseId: number): Promise<void> {
    // Undefined until the user has agreed, so that the finally block has nothing to dismiss after
    // a rejected question.
    let modal: Awaited<ReturnType<typeof CoreDomUtils.showModalLoading>> | undefined;

    try {
        await confirmDeletion(module.name);
        modal = await CoreDomUtils.showModalLoading();
        await removeModulesStoredData([module], courseId);
    } catch (error) {
        // A rejected confirmation arrives here too, along with failures of the removal itself.
        void CoreDomUtils.showErrorModal(error);
    } finally {
        await modal?.dismiss();
    }
}
