import { Injectable, type Type } from '@angular/core';
import { CoreTimeUtils } from '@core/services/utils/time';
import { QUIZ_ACCESS_RULES } from '@core/site-protocol/quiz';
import { makeSingleton } from '@core/singletons/singletons';
import type { QuizAccessRuleHandler } from '../services/access-rules-delegate';
import type { QuizAttempt, QuizRecord } from '../services/types';

/** Milliseconds. Whoever works on a train isn't asked again and again. */
const LONG_AGO = 86_400_000;

/** Warns whoever goes on with an attempt that the site hasn't heard of for long: it may have gone on elsewhere. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizAccessOfflineAttemptsHandlerService implements QuizAccessRuleHandler {
    readonly name = 'AddonModQuizAccessOfflineAttempts';
    readonly ruleName = QUIZ_ACCESS_RULES.OFFLINE_ATTEMPTS;

    isEnabled(): boolean {
        return true;
    }

    async isPreflightCheckRequired(
        quiz: QuizRecord,
        attempt?: QuizAttempt,
        prefetch?: boolean,
        siteId?: string,
    ): Promise<boolean> {
        if (!attempt || prefetch) {
            return false;
        }

        const { AddonModQuizSync } = await import('../services/quiz-sync');
        const time = await AddonModQuizSync.getSyncTime(quiz.id, siteId);

        return time > 0 && CoreTimeUtils.now() - time > LONG_AGO;
    }

    async getPreflightComponent(): Promise<Type<unknown>> {
        return (await import('./offline-attempts-part')).AddonModQuizAccessOfflineAttemptsComponent;
    }
}

export const AddonModQuizAccessOfflineAttemptsHandler = makeSingleton(AddonModQuizAccessOfflineAttemptsHandlerService);
