import { Injectable } from '@angular/core';
import type { UserSummary } from '@core/features/user/services/types';
import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { PLAN_STATUS, USER_COMPETENCY_STATUS } from '@core/site-protocol/competency';
import { ignoreErrors } from '@core/utils/promises';
import type { CompetencyEvidence } from './types';

const PLAN_STATUS_TEXTS: Record<number, string> = {
    [PLAN_STATUS.DRAFT]: 'addon.competency.planstatusdraft',
    [PLAN_STATUS.ACTIVE]: 'addon.competency.planstatusactive',
    [PLAN_STATUS.COMPLETE]: 'addon.competency.planstatuscomplete',
    [PLAN_STATUS.WAITING_FOR_REVIEW]: 'addon.competency.planstatuswaitingforreview',
    [PLAN_STATUS.IN_REVIEW]: 'addon.competency.planstatusinreview',
};

/** Words for what the site sends as codes. */
@Injectable({ providedIn: 'root' })
export class AddonCompetencyHelperProvider {
    getPlanStatusName(status: number): string {
        return PLAN_STATUS_TEXTS[status] ? Translate.instant(PLAN_STATUS_TEXTS[status]) : '';
    }

    getCompetencyStatusName(status?: number): string {
        switch (status) {
            case USER_COMPETENCY_STATUS.WAITING_FOR_REVIEW:
                return Translate.instant('addon.competency.usercompetencystatus_waitingforreview');
            case USER_COMPETENCY_STATUS.IN_REVIEW:
                return Translate.instant('addon.competency.usercompetencystatus_inreview');
            default:
                return Translate.instant('addon.competency.usercompetencystatus_idle');
        }
    }

    /** Gives evidence that stands for one of the site's own texts that text. What the app has no words for keeps the site's. */
    describeEvidence(evidence: CompetencyEvidence[]): void {
        for (const item of evidence) {
            const key = `addon.competency.${item.descidentifier}`;
            const text = item.descidentifier && Translate.instant(key, { $a: item.desca });

            if (text && text !== key) {
                item.description = text;
            }
        }
    }

    /** The person, if it is not the signed-in user. */
    async getOtherUser(userId?: number, courseId?: number): Promise<UserSummary | undefined> {
        return userId && userId !== CoreSites.getCurrentSiteUserId()
            ? ignoreErrors(CoreUser.getProfile(userId, courseId, true))
            : undefined;
    }
}

export const AddonCompetencyHelper = makeSingleton(AddonCompetencyHelperProvider);
