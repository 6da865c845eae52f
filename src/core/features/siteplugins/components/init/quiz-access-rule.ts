/*
 * Shows a plug-in's template for one access rule of a quiz, with the handler that the delegate of
 * access rules names for the given `rule`.
 */
import { Component } from '@angular/core';
import { AddonModQuizAccessRuleDelegate } from '@addons/mod/quiz/services/access-rules-delegate';
import { CoreCompileHtmlComponent } from '@core/features/compile/components/compile-html/compile-html';
import { COMPILE_INIT_TEMPLATE, CoreSitePluginsCompileInitComponent } from '../../classes/compile-init-component';

/** What a rule asks before an attempt at a quiz. Its template adds controls to `form`. */
@Component({
    selector: 'core-site-plugins-quiz-access-rule',
    imports: [CoreCompileHtmlComponent],
    template: COMPILE_INIT_TEMPLATE,
})
export class CoreSitePluginsQuizAccessRuleComponent extends CoreSitePluginsCompileInitComponent {
    protected readonly dataNames = ['rule', 'quiz', 'attempt', 'prefetch', 'siteId', 'form'];

    protected getHandlerName(): string {
        // The rule goes to the delegate as it is; there is no record to read a type from, as there
        // is for assignments.
        return AddonModQuizAccessRuleDelegate.getHandlerName(this.getGiven('rule'));
    }
}
