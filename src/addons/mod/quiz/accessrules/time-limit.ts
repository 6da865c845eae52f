import { Injectable, type Type } from '@angular/core';
import { QUIZ_ACCESS_RULES } from '@core/site-protocol/quiz';
import { makeSingleton } from '@core/singletons/singletons';
import type { QuizAccessRuleHandler } from '../services/access-rules-delegate';
import type { QuizAttempt, QuizRecord } from '../services/types';

/** Tells the user before an attempt begins that its time is limited, and shows the time left. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizAccessTimeLimitHandlerService implements QuizAccessRuleHandler {
    readonly name = 'AddonModQuizAccessTimeLimit';
    readonly ruleName = QUIZ_ACCESS_RULES.TIME_LIMIT;

    isEnabled(): boolean {
        return true;
    }

    isPreflightCheckRequired(_quiz: QuizRecord, attempt?: QuizAttempt): boolean {
        return !attempt;
    }

    async getPreflightComponent(): Promise<Type<unknown>> {
        return (await import('./time-limit-part')).AddonModQuizAccessTimeLimitComponent;
    }

    /** Teachers may go on looking at a trial whose time is up. */
    shouldShowTimeLeft({ preview }: QuizAttempt, endTime: number, timeNow: number): boolean {
        return !(preview && timeNow > endTime);
    }
}

export const AddonModQuizAccessTimeLimitHandler = makeSingleton(AddonModQuizAccessTimeLimitHandlerService);
