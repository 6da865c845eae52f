import { CoreTimeUtils } from '@core/services/utils/time';
import { Translate } from '@core/singletons/translate';
import type { ForumRecord } from './types';

/** Whether it is too late to write in the forum, for all but those who may always do it. */
export function isCutoffDateReached({ cutoffdate }: ForumRecord): boolean {
    return !!cutoffdate && cutoffdate * 1000 < CoreTimeUtils.now();
}

/** Says until when people shall write, if that matters. @param canOverride Whether the user can always write. */
export function getAvailabilityMessage(forum: ForumRecord, canOverride = false): string | undefined {
    const isCutOff = isCutoffDateReached(forum);
    if (isCutOff && !canOverride) {
        return Translate.instant('addon.mod_forum.cutoffdatereached');
    }
    const date = forum.duedate || (isCutOff && forum.cutoffdate);
    if (!date) {
        return undefined;
    }

    const dueTime = date * 1000;
    const key = dueTime < CoreTimeUtils.now() ? 'thisforumisdue' : 'thisforumhasduedate';

    return Translate.instant(`addon.mod_forum.${key}`, { $a: CoreTimeUtils.userDate(dueTime) });
}
