import { Injectable, type Type } from '@angular/core';
import { SecureStore } from '@core/native/secure-store';
import { CoreSites } from '@core/services/sites';
import { QUIZ_ACCESS_RULES, QUIZ_PASSWORD_FIELD } from '@core/site-protocol/quiz';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import type { QuizAccessRuleHandler } from '../services/access-rules-delegate';
import type { QuizAttempt, QuizPreflightData, QuizRecord } from '../services/types';

/** Asks for the password of a quiz, and remembers it until the site refuses it. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizAccessPasswordHandlerService implements QuizAccessRuleHandler {
    readonly name = 'AddonModQuizAccessPassword';
    readonly ruleName = QUIZ_ACCESS_RULES.PASSWORD;

    isEnabled(): boolean {
        return true;
    }

    async isPreflightCheckRequired(
        quiz: QuizRecord,
        _attempt?: QuizAttempt,
        _prefetch?: boolean,
        siteId?: string,
    ): Promise<boolean> {
        return (await ignoreErrors(this.getPassword(quiz.id, siteId))) === undefined;
    }

    async getPreflightComponent(): Promise<Type<unknown>> {
        return (await import('./password-part')).AddonModQuizAccessPasswordComponent;
    }

    /** What the user has typed comes first. */
    async getFixedPreflightData(
        quiz: QuizRecord,
        preflightData: QuizPreflightData,
        _attempt?: QuizAttempt,
        _prefetch?: boolean,
        siteId?: string,
    ): Promise<void> {
        if (preflightData[QUIZ_PASSWORD_FIELD] !== undefined) {
            return;
        }

        const password = await ignoreErrors(this.getPassword(quiz.id, siteId));
        if (password !== undefined) {
            preflightData[QUIZ_PASSWORD_FIELD] = password;
        }
    }

    async notifyPreflightCheckPassed(
        quiz: QuizRecord,
        _attempt: QuizAttempt | undefined,
        preflightData: QuizPreflightData,
        _prefetch?: boolean,
        siteId?: string,
    ): Promise<void> {
        const password = preflightData[QUIZ_PASSWORD_FIELD];

        if (password !== undefined) {
            await this.storePassword(quiz.id, password, siteId);
        }
    }

    async notifyPreflightCheckFailed(
        quiz: QuizRecord,
        _attempt?: QuizAttempt,
        _preflightData?: QuizPreflightData,
        _prefetch?: boolean,
        siteId?: string,
    ): Promise<void> {
        await this.removePassword(quiz.id, siteId);
    }

    /** Resolves with nothing when none is known. */
    async getPassword(quizId: number, siteId?: string): Promise<string | undefined> {
        return SecureStore.get(getKey(quizId, siteId));
    }

    async storePassword(quizId: number, password: string, siteId?: string): Promise<void> {
        await SecureStore.set(getKey(quizId, siteId), password);
    }

    async removePassword(quizId: number, siteId?: string): Promise<void> {
        await SecureStore.delete(getKey(quizId, siteId));
    }
}

export const AddonModQuizAccessPasswordHandler = makeSingleton(AddonModQuizAccessPasswordHandlerService);

const getKey = (quizId: number, siteId = CoreSites.getCurrentSiteId()): string => `${siteId}:quizpassword:${quizId}`;
