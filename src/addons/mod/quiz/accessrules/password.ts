/*
 * Keeps the password of a quiz between attempts and decides whether to ask for it. While none is
 * stored, isPreflightCheckRequired asks for the form. Once the check has passed the password is
 * stored, and from then on getFixedPreflightData supplies it unasked. A failed check deletes it,
 * so the next attempt asks again. Passwords are kept by quiz id and site id.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreActivityPasswords } from '@core/features/attempts/classes/passwords';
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
    readonly passwords = new CoreActivityPasswords('quizpassword');

    isEnabled(): boolean {
        return true;
    }

    async isPreflightCheckRequired(
        quiz: QuizRecord,
        _attempt?: QuizAttempt,
        _prefetch?: boolean,
        siteId?: string,
    ): Promise<boolean> {
        // A store that can't be read counts as having no password, so the user is asked instead of
        // being stopped by an error. An empty string that was stored counts as a password.
        return (await ignoreErrors(this.passwords.get(quiz.id, siteId))) === undefined;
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

        // If reading fails, the data simply stays without a password.
        const password = await ignoreErrors(this.passwords.get(quiz.id, siteId));
        if (password !== undefined) {
            // Changes the caller's object, as nothing is returned: {} becomes { quizpassword:
            // 'cumulus' } when that is stored.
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

        // Data without the field leaves a stored password as it is.
        if (password !== undefined) {
            await this.passwords.set(quiz.id, password, siteId);
        }
    }

    async notifyPreflightCheckFailed(
        quiz: QuizRecord,
        _attempt?: QuizAttempt,
        _preflightData?: QuizPreflightData,
        _prefetch?: boolean,
        siteId?: string,
    ): Promise<void> {
        // Forgets the password whichever rule the check failed on, since the data isn't looked at.
        await this.passwords.delete(quiz.id, siteId);
    }
}

export const AddonModQuizAccessPasswordHandler = makeSingleton(AddonModQuizAccessPasswordHandlerService);
