import { SCORM_FORCED_ATTEMPTS, SCORM_MODES } from '@core/site-protocol/scorm';
import type { ScormAttemptPlace, ScormAttemptSummary, ScormRecord } from '../types';

export interface ScormAttemptMode {
    /** One of `SCORM_MODES`. */
    mode: string;
    attempt: number;

    /** Whether the attempt has to be begun. */
    newAttempt: boolean;
}

/** How many attempts somebody can still begin. @param count The number of the last one. */
export function countAttemptsLeft({ maxattempt }: ScormRecord, count: number): number {
    return maxattempt ? Math.max(0, maxattempt - count) : Infinity;
}

/**
 * The number of the attempt in which somebody goes on, if it isn't their last one: a newer one waits on the device until this
 * one is finished.
 */
export function getShownAttempt({ num }: ScormAttemptPlace, { lastAttempt }: ScormAttemptSummary): number | undefined {
    return num < lastAttempt.num ? num : undefined;
}

/** The last attempt, unless it is one too many. */
export function getLastBeforeMax({ maxattempt }: ScormRecord, attempts: ScormAttemptSummary): ScormAttemptPlace {
    return maxattempt && attempts.lastAttempt.num > maxattempt
        ? { num: maxattempt, offline: attempts.offline.includes(maxattempt) }
        : attempts.lastAttempt;
}

/**
 * In which attempt somebody goes on, and how it counts.
 *
 * @param mode What they want to do.
 * @param attempt The one that they are at.
 */
export function determineAttemptAndMode(
    { hidebrowse, forcenewattempt, maxattempt }: ScormRecord,
    mode: string,
    attempt: number,
    newAttempt = false,
    incomplete = false,
    canSaveTracks = true,
): ScormAttemptMode {
    if (!canSaveTracks) {
        return { mode: hidebrowse ? SCORM_MODES.NORMAL : mode, attempt, newAttempt: false };
    }
    if (mode === SCORM_MODES.BROWSE && !hidebrowse) {
        return { mode, attempt: attempt || 1, newAttempt: newAttempt || !attempt };
    }
    if (forcenewattempt === SCORM_FORCED_ATTEMPTS.ALWAYS) {
        return { mode: SCORM_MODES.NORMAL, attempt: attempt + 1, newAttempt: true };
    }

    const isWanted = !attempt || (!incomplete && (newAttempt || !!forcenewattempt));
    if (isWanted && (!maxattempt || attempt < maxattempt)) {
        return { mode: SCORM_MODES.NORMAL, attempt: attempt + 1, newAttempt: true };
    }

    return { mode: incomplete ? SCORM_MODES.NORMAL : SCORM_MODES.REVIEW, attempt, newAttempt: false };
}
