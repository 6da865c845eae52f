import { CoreTimeUtils } from '@core/services/utils/time';
import { AddonModAssignSubmissionStatusValues } from '@core/site-protocol/assign';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import type { AssignAttemptRecord, AssignRecord, AssignSubmissionRecord } from '../services/types';

export interface DueText {
    text: string;
    isLate: boolean;

    /** The student's own date, when the teacher has given more time. Seconds. */
    extension?: number;
}

/** How the submission stands to its date: what is left, or how early or late it came. Nothing without a date. */
export function getDueText(
    { duedate = 0 }: AssignRecord,
    attempt?: AssignAttemptRecord,
    submission?: AssignSubmissionRecord,
    now = CoreTimeUtils.timestamp(),
): DueText | undefined {
    const date = Math.max(duedate, attempt?.extensionduedate ?? 0);
    if (!duedate) {
        return undefined;
    }

    const isSubmitted = submission?.status === AddonModAssignSubmissionStatusValues.SUBMITTED;
    const rest = date - (isSubmitted ? submission.timemodified : now);
    const time = CoreTime.formatTime(rest);
    const isLate = rest < 0;
    const key = isSubmitted ? (isLate ? 'submittedlate' : 'submittedearly') : isLate ? 'overdue' : 'timeleft';

    return {
        text: Translate.instant(`addon.mod_assign.${key}`, { $a: time }),
        isLate,
        extension: date > duedate ? date : undefined,
    };
}
