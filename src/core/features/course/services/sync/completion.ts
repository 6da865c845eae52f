import { CoreError } from '@core/classes/errors/error';
import { Translate } from '@core/singletons/translate';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { type ActivityCompletionStatus, CoreCourse } from '../course';
import { CoreCourseOffline } from '../course-offline';
import type { OfflineManualCompletion } from '../database/course-offline';
import { CoreCourseModuleCompletionStatus } from '../types';

export interface SentCompletions {
    /** How many changes are not waiting any more. */
    settled: number;

    /** Those of them that the site does not have. */
    dropped: { change: OfflineManualCompletion; reason: unknown }[];

    /** Of the changes that still wait. */
    failures: unknown[];
}

/** Sends what the user ticked off in a course without a connection, unless the site knows something newer. */
export async function sendManualCompletions(courseId: number, siteId: string): Promise<SentCompletions> {
    const result: SentCompletions = { settled: 0, dropped: [], failures: [] };
    if (!(await CoreCourseOffline.getCourseManualCompletions(courseId, siteId)).length) {
        return result;
    }

    const statuses = await getStatusesOnSite(courseId, siteId);

    // Read again: the user may have ticked something meanwhile, and that has reached the site.
    const changes = await CoreCourseOffline.getCourseManualCompletions(courseId, siteId);
    await Promise.all(
        changes.map(async change => {
            try {
                await sendUnlessKnown(change, statuses[change.cmid], siteId);
            } catch (reason) {
                if (!isRefusedBySite(reason) && !(reason instanceof NewerOnSiteError)) {
                    result.failures.push(reason);

                    return;
                }

                result.dropped.push({ change, reason });
            }

            // Not a newer change of the same activity.
            await CoreCourseOffline.deleteManualCompletion(change.cmid, siteId, change.timecompleted);
            result.settled++;
        }),
    );

    return result;
}

class NewerOnSiteError extends CoreError {}

async function getStatusesOnSite(courseId: number, siteId: string): Promise<Record<number, ActivityCompletionStatus>> {
    try {
        return await CoreCourse.getActivitiesCompletionStatus(courseId, siteId, undefined, false, true, false);
    } catch (error) {
        if (!isRefusedBySite(error)) {
            throw error;
        }

        // The site says of each change what is wrong with it.
        return {};
    }
}

async function sendUnlessKnown(
    { cmid, completed, timecompleted }: OfflineManualCompletion,
    status: ActivityCompletionStatus | undefined,
    siteId: string,
): Promise<void> {
    const isCompleted = !!status && status.state !== CoreCourseModuleCompletionStatus.COMPLETION_INCOMPLETE;
    if (status && isCompleted === !!completed) {
        return;
    }
    if (status && status.timecompleted * 1000 > timecompleted) {
        throw new NewerOnSiteError(Translate.instant('core.course.warningcompletionchanged'));
    }

    await CoreCourse.markCompletedManuallyOnline(cmid, !!completed, siteId);
}
