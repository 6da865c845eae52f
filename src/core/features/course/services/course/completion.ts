import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSites } from '@core/services/sites';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourseOffline } from '../course-offline';
import {
    CoreCourseModuleCompletionStatus,
    CoreCourseModuleCompletionTracking,
    type ModuleCompletionData,
} from '../types';

/** How far the user is with one activity, in the list of a course. */
export interface ActivityCompletionStatus {
    cmid: number;
    modname: string;
    instance: number;
    state: CoreCourseModuleCompletionStatus;

    /** Seconds. */
    timecompleted: number;
    tracking: CoreCourseModuleCompletionTracking;
    overrideby?: number | null;
    valueused?: boolean;

    /** The state is the user's own and has not reached the site. */
    offline?: boolean;
}

export interface ManualCompletionResult {
    status: boolean;
    warnings?: { warningcode: string; message: string }[];

    /** The change is kept on the device. */
    offline?: boolean;
}

export async function getActivitiesCompletionStatus(
    courseId: number,
    cacheKey: (userId: number) => string,
    options: { siteId?: string; userId?: number; forceCache: boolean; ignoreCache: boolean; includeOffline: boolean },
): Promise<Record<number, ActivityCompletionStatus>> {
    const site = await CoreSites.getSite(options.siteId);
    const userId = options.userId ?? site.getUserId();

    const answer = await site.read<{ statuses?: ActivityCompletionStatus[] }>(
        'core_completion_get_activities_completion_status',
        { courseid: courseId, userid: userId },
        {
            cacheKey: cacheKey(userId),
            ...(options.forceCache
                ? { omitExpires: true }
                : options.ignoreCache
                  ? { getFromCache: false, emergencyCache: false }
                  : undefined),
        },
    );
    if (!answer?.statuses) {
        throw new CoreInternalError('WS core_completion_get_activities_completion_status failed');
    }

    const statuses = Object.fromEntries(answer.statuses.map(status => [status.cmid, status]));
    if (!options.includeOffline) {
        return statuses;
    }

    const changes = await ignoreErrors(CoreCourseOffline.getCourseManualCompletions(courseId, site.getId()), []);
    for (const { cmid, completed } of changes) {
        const status = statuses[cmid];
        if (status?.tracking === CoreCourseModuleCompletionTracking.COMPLETION_TRACKING_MANUAL) {
            status.state = completed
                ? CoreCourseModuleCompletionStatus.COMPLETION_COMPLETE
                : CoreCourseModuleCompletionStatus.COMPLETION_INCOMPLETE;
            status.offline = true;
        }
    }

    return statuses;
}

export async function markCompletedManuallyOnline(
    cmId: number,
    completed: boolean,
    siteId?: string,
): Promise<ManualCompletionResult> {
    const site = await CoreSites.getSite(siteId);
    const result = await site.write<ManualCompletionResult>(
        'core_completion_update_activity_completion_status_manually',
        { cmid: cmId, completed },
        { typeExpected: 'record' },
    );

    if (!result.status) {
        // Without a reason it is a refusal all the same: sending it again would change nothing.
        throw new CoreWSError(
            result.warnings?.[0] ?? { message: 'Cannot change completion.', warningcode: 'cannotchangecompletion' },
        );
    }

    return result;
}

export function isIncompleteAutomaticCompletion(completion: ModuleCompletionData): boolean {
    const isAutomatic =
        completion.isautomatic ??
        completion.tracking === CoreCourseModuleCompletionTracking.COMPLETION_TRACKING_AUTOMATIC;

    return isAutomatic && completion.state === CoreCourseModuleCompletionStatus.COMPLETION_INCOMPLETE;
}
