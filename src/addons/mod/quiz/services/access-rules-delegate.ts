import { Injectable, type Type } from '@angular/core';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import type { QuizAttempt, QuizPreflightData, QuizRecord } from './types';

/**
 * Teaches the app one rule that can guard a quiz.
 *
 * `attempt` is absent when a new one is about to start; `prefetch` says that the quiz is being downloaded.
 */
export interface QuizAccessRuleHandler extends DelegateHandler {
    /** The site's name of the rule, see `QUIZ_ACCESS_RULES`. */
    ruleName: string;

    /** Whether the user has to see the form before the attempt goes on. */
    isPreflightCheckRequired?(
        quiz: QuizRecord,
        attempt?: QuizAttempt,
        prefetch?: boolean,
        siteId?: string,
    ): boolean | Promise<boolean>;

    /**
     * The rule's part of the form, with the inputs of `QuizPreflightInputs`. The controls that it adds to `form` become
     * fields of the preflight data.
     */
    getPreflightComponent?(): Type<unknown> | Promise<Type<unknown>>;

    /** Adds the fields that need no user. */
    getFixedPreflightData?(
        quiz: QuizRecord,
        preflightData: QuizPreflightData,
        attempt?: QuizAttempt,
        prefetch?: boolean,
        siteId?: string,
    ): void | Promise<void>;

    /** The site has accepted the data. */
    notifyPreflightCheckPassed?(
        quiz: QuizRecord,
        attempt: QuizAttempt | undefined,
        preflightData: QuizPreflightData,
        prefetch?: boolean,
        siteId?: string,
    ): void | Promise<void>;

    /** The site has rejected the data. */
    notifyPreflightCheckFailed?(
        quiz: QuizRecord,
        attempt: QuizAttempt | undefined,
        preflightData: QuizPreflightData,
        prefetch?: boolean,
        siteId?: string,
    ): void | Promise<void>;

    /** Both times are in seconds. */
    shouldShowTimeLeft?(attempt: QuizAttempt, endTime: number, timeNow: number): boolean;
}

/** Knows the rules that can guard a quiz. Each takes the names of the quiz's rules, as the site lists them. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizAccessRuleDelegateService extends CoreDelegate<QuizAccessRuleHandler> {
    protected override readonly handlerNameProperty = 'ruleName';

    constructor() {
        super('AddonModQuizAccessRulesDelegate');
    }

    isAccessRuleSupported(ruleName: string): boolean {
        return this.hasHandler(ruleName, true);
    }

    async getPreflightComponent(rule: string): Promise<Type<unknown> | undefined> {
        return this.executeFunctionOnEnabled<Type<unknown>>(rule, 'getPreflightComponent');
    }

    /** Whether any rule wants the user to see the form. */
    async isPreflightCheckRequired(
        rules: readonly string[] = [],
        quiz: QuizRecord,
        attempt?: QuizAttempt,
        prefetch?: boolean,
        siteId?: string,
    ): Promise<boolean> {
        await this.untilKnown(rules);
        const answers = await Promise.all(
            rules.map(rule =>
                ignoreErrors(this.isPreflightCheckRequiredForRule(rule, quiz, attempt, prefetch, siteId), false),
            ),
        );

        return answers.includes(true);
    }

    async isPreflightCheckRequiredForRule(
        rule: string,
        quiz: QuizRecord,
        attempt?: QuizAttempt,
        prefetch?: boolean,
        siteId?: string,
    ): Promise<boolean> {
        return !!(await this.executeFunctionOnEnabled(rule, 'isPreflightCheckRequired', [
            quiz,
            attempt,
            prefetch,
            siteId,
        ]));
    }

    /** Has the rules add what they know by themselves to the caller's record. */
    async getFixedPreflightData(
        rules: readonly string[] | undefined,
        quiz: QuizRecord,
        preflightData: QuizPreflightData,
        attempt?: QuizAttempt,
        prefetch?: boolean,
        siteId?: string,
    ): Promise<void> {
        await this.callAll(rules, 'getFixedPreflightData', [quiz, preflightData, attempt, prefetch, siteId]);
    }

    async notifyPreflightCheckPassed(
        rules: readonly string[] | undefined,
        quiz: QuizRecord,
        attempt: QuizAttempt | undefined,
        preflightData: QuizPreflightData,
        prefetch?: boolean,
        siteId?: string,
    ): Promise<void> {
        await this.callAll(rules, 'notifyPreflightCheckPassed', [quiz, attempt, preflightData, prefetch, siteId]);
    }

    async notifyPreflightCheckFailed(
        rules: readonly string[] | undefined,
        quiz: QuizRecord,
        attempt: QuizAttempt | undefined,
        preflightData: QuizPreflightData,
        prefetch?: boolean,
        siteId?: string,
    ): Promise<void> {
        await this.callAll(rules, 'notifyPreflightCheckFailed', [quiz, attempt, preflightData, prefetch, siteId]);
    }

    /** Whether any rule wants the time left to be shown. Both times are in seconds. */
    shouldShowTimeLeft(
        rules: readonly string[] | undefined,
        attempt: QuizAttempt,
        endTime: number,
        timeNow: number,
    ): boolean {
        return (rules ?? []).some(
            rule => !!this.executeFunctionOnEnabled(rule, 'shouldShowTimeLeft', [attempt, endTime, timeNow]),
        );
    }

    /** A rule that fails keeps none of the others from its work. */
    private async callAll(
        rules: readonly string[] = [],
        operation: keyof QuizAccessRuleHandler & string,
        parameters: unknown[],
    ): Promise<void> {
        await this.untilKnown(rules);
        await Promise.allSettled(rules.map(async rule => this.executeFunctionOnEnabled(rule, operation, parameters)));
    }

    /** Whoever opens the app in the middle of an attempt is there before the site's plug-ins. */
    private async untilKnown(rules: readonly string[]): Promise<void> {
        if (rules.some(rule => !this.hasHandler(rule))) {
            await untilSitePluginsLoaded();
        }
    }
}

export const AddonModQuizAccessRuleDelegate = makeSingleton(AddonModQuizAccessRuleDelegateService);
