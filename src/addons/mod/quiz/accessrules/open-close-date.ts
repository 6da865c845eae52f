import { Injectable } from '@angular/core';
import { QUIZ_ACCESS_RULES } from '@core/site-protocol/quiz';
import { makeSingleton } from '@core/singletons/singletons';
import type { QuizAccessRuleHandler } from '../services/access-rules-delegate';
import type { QuizAttempt } from '../services/types';

/** Seconds before the end from which quizzes that only have a closing date show the time left. */
export const SHOW_TIME_BEFORE_DEADLINE = 3600;

/** The site sees to the dates. Near the end, the app shows the time left. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizAccessOpenCloseDateHandlerService implements QuizAccessRuleHandler {
    readonly name = 'AddonModQuizAccessOpenCloseDate';
    readonly ruleName = QUIZ_ACCESS_RULES.OPEN_CLOSE_DATE;

    isEnabled(): boolean {
        return true;
    }

    shouldShowTimeLeft({ preview }: QuizAttempt, endTime: number, timeNow: number): boolean {
        return !(preview && timeNow > endTime) && timeNow > endTime - SHOW_TIME_BEFORE_DEADLINE;
    }
}

export const AddonModQuizAccessOpenCloseDateHandler = makeSingleton(AddonModQuizAccessOpenCloseDateHandlerService);
