import type { Type } from '@angular/core';
import type { QuizAccessRuleHandler } from '@addons/mod/quiz/services/access-rules-delegate';

/** Its functions do nothing until the plug-in's script replaces them. */
export class CoreSitePluginsQuizAccessRuleHandler implements Required<QuizAccessRuleHandler> {
    constructor(
        readonly name: string,
        readonly ruleName: string,
        /** Whether the rule has to ask something. */
        readonly hasTemplate: boolean,
    ) {}

    async isEnabled(): Promise<boolean> {
        return true;
    }

    isPreflightCheckRequired(): boolean | Promise<boolean> {
        return this.hasTemplate;
    }

    getFixedPreflightData(): void | Promise<void> {
        // It knows nothing by itself.
    }

    async getPreflightComponent(): Promise<Type<unknown>> {
        return (this.hasTemplate &&
            (await import('../../components/init/quiz-access-rule'))
                .CoreSitePluginsQuizAccessRuleComponent) as Type<unknown>;
    }

    notifyPreflightCheckPassed(): void | Promise<void> {
        // It keeps nothing.
    }

    notifyPreflightCheckFailed(): void | Promise<void> {
        // It keeps nothing.
    }

    shouldShowTimeLeft(): boolean {
        return false;
    }
}
