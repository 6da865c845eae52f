/*
 * Prepares the modules of a course for display and keeps their completion ticks in step with the
 * device and the site. Handler data, completion and visibility are written into the module records
 * themselves, while the sections come back as shallow copies that share those modules. Completion
 * from two sources is compared by time, in different units. A tap changes the record first and
 * asks afterwards, so a screen bound to that record reacts before the answer is there.
 */
import { CoreDomUtils } from '@core/services/utils/dom';
import { defaultTextFormat } from '@core/site-protocol/text-format';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { type ActivityCompletionStatus, CoreCourse, CoreCourseProvider } from '../course';
import { CoreCourseOffline } from '../course-offline';
import type { OfflineManualCompletion } from '../database/course-offline';
import { CoreCourseModuleDelegate } from '../module-delegate';
import {
    CoreCourseModuleCompletionStatus,
    CoreCourseModuleCompletionTracking,
    type CourseModuleRecord,
    type CourseSectionRecord,
    type ModuleCompletionData,
} from '../types';
import { isModuleStealth, sectionHasContent } from './visibility';

export type SectionWithContent = CourseSectionRecord & { hasContent: boolean };

/** Gives every module what its activity type says about it, all at once. */
export async function addHandlerDataForModules(
    sections: CourseSectionRecord[],
    courseId: number,
    completionStatus?: Record<number, ActivityCompletionStatus>,
    forCoursePage = false,
): Promise<{ hasContent: boolean; sections: SectionWithContent[] }> {
    // Sections and their modules are prepared in parallel, yet the results keep the order of the
    // input. One module whose handler data fails makes the whole call reject.
    const prepared = await Promise.all(
        sections.map(async section => {
            // Sections without content skip the handlers but stay in the result, marked with
            // hasContent false.
            const hasContent = sectionHasContent(section);
            if (hasContent) {
                await Promise.all(
                    section.modules.map(module =>
                        completeModule(module, section, courseId, forCoursePage, completionStatus?.[module.id]),
                    ),
                );
            }

            // A copy, so the given section doesn't gain hasContent. Its modules array is the same
            // one, which is why changes to modules show in both.
            return { ...section, hasContent };
        }),
    );

    // True as soon as one section has content, and false for an empty list.
    return { hasContent: prepared.some(({ hasContent }) => hasContent), sections: prepared };
}

/** Shows what the user ticked off without a connection, unless the site knows something newer. */
export async function loadOfflineCompletion(
    courseId: number,
    modules: CourseModuleRecord[],
    siteId?: string,
): Promise<void> {
    const changes = await CoreCourseOffline.getCourseManualCompletions(courseId, siteId);
    if (!changes.length) {
        return;
    }

    // Indexed by module id so each module needs one lookup. If a module had two changes, the later
    // one in the list would win.
    const changesByModule = new Map(changes.map(change => [change.cmid, change]));
    for (const module of modules) {
        applyOfflineCompletion(module.completiondata, changesByModule.get(module.id));
    }
}

/** Switches the tick at once, and back when the site doesn't take it. */
export async function changeManualCompletion(
    completion?: ModuleCompletionData,
    event?: Event,
): Promise<{ status: boolean; offline?: boolean } | undefined> {
    // Only ticks set by the user can be changed here. Completion that follows from rules, or a
    // record without a module id, is left as it is and nothing is sent.
    if (!completion?.cmid || completion.tracking !== CoreCourseModuleCompletionTracking.COMPLETION_TRACKING_MANUAL) {
        return undefined;
    }

    // Stopped only after the check above, so that a tap which changes nothing here keeps its usual
    // effect.
    event?.preventDefault();
    event?.stopPropagation();

    const { COMPLETION_COMPLETE, COMPLETION_INCOMPLETE } = CoreCourseModuleCompletionStatus;
    const previousState = completion.state;
    // Only the plain complete state is unticked. Others, such as complete with a pass, go to
    // complete, so a tap on a passed activity sends true.
    completion.state = previousState === COMPLETION_COMPLETE ? COMPLETION_INCOMPLETE : COMPLETION_COMPLETE;

    try {
        // Sends the state that was just set, so the record and the request agree.
        const result = await CoreCourse.markCompletedManually(
            completion.cmid,
            completion.state === COMPLETION_COMPLETE,
            completion.courseId,
        );
        // An answer without the flag becomes false, which clears the mark of an earlier unsent
        // tick.
        completion.offline = !!result.offline;

        return result;
    } catch (error) {
        // Goes back to the exact earlier state, which may be neither complete nor incomplete. The
        // offline flag was not touched yet, so it needs no undoing.
        completion.state = previousState;
        void CoreDomUtils.showErrorModalDefault(error, 'core.errorchangecompletion', true);

        return undefined;
    }
}

export async function hasABlockNamed(courseId: number, name: string, siteId?: string): Promise<boolean> {
    // If the blocks can't be read the list is empty, and the answer is false instead of an error.
    const blocks = await ignoreErrors(CoreCourse.getCourseBlocks(courseId, siteId), []);

    return blocks.some(block => block.name === name);
}

/**
 * An entry that stands for the whole course. It has no modules of its own, so code that goes
 * through modules has to take them from the real sections.
 */
export function createAllSectionsSection(): SectionWithContent {
    return {
        id: CoreCourseProvider.ALL_SECTIONS_ID,
        name: Translate.instant('core.course.allsections'),
        hasContent: true,
        summary: '',
        summaryformat: defaultTextFormat,
        modules: [],
    };
}

async function completeModule(
    module: CourseModuleRecord,
    section: CourseSectionRecord,
    courseId: number,
    forCoursePage: boolean,
    status?: ActivityCompletionStatus,
): Promise<void> {
    module.handlerData = await CoreCourseModuleDelegate.getModuleDataFor(
        module.modname,
        module,
        courseId,
        section.id,
        forCoursePage,
    );

    // Older sites tell completion apart from the contents.
    if (!module.completiondata && status) {
        // Used only if the module brought no completion of its own, so data from the contents wins
        // over the separate list. A missing override becomes 0, and the ids are added because a
        // later tap needs them to send its request.
        module.completiondata = {
            state: status.state,
            timecompleted: status.timecompleted,
            overrideby: status.overrideby || 0,
            valueused: status.valueused,
            tracking: status.tracking,
            courseId,
            cmid: module.id,
        };
    }

    module.isStealth = isModuleStealth(module, section);
}

function applyOfflineCompletion(completion?: ModuleCompletionData, change?: OfflineManualCompletion): void {
    // The device stores milliseconds and the site seconds. A tick at 5,000,000 loses to 5001
    // (5,001,000) but holds against 5000, because equal times count for the device. A module never
    // completed has 0 and takes the change.
    if (!completion || !change || change.timecompleted < completion.timecompleted * 1000) {
        return;
    }

    completion.state = change.completed
        ? CoreCourseModuleCompletionStatus.COMPLETION_COMPLETE
        : CoreCourseModuleCompletionStatus.COMPLETION_INCOMPLETE;
    // Marks the state as not yet sent; a later change that reaches the site clears it.
    completion.offline = true;
}
