import { Component, Directive, type EventEmitter } from '@angular/core';
import { CoreCompileHtmlComponent } from '@core/features/compile/components/compile-html/compile-html';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion } from '@core/features/question/services/types';
import { COMPILE_INIT_TEMPLATE, CoreSitePluginsCompileInitComponent } from '../../classes/compile-init-component';

/** What questions give to their parts. */
const QUESTION_DATA = [
    'question',
    'component',
    'componentId',
    'attemptId',
    'offlineEnabled',
    'contextLevel',
    'contextInstanceId',
    'courseId',
    'review',
    'preferredBehaviour',
    'buttonClicked',
    'onAbort',
];

/** A part of a question that can't be shown has no fields, which would look as if the learner had cleared the answer. */
@Directive()
abstract class QuestionPart extends CoreSitePluginsCompileInitComponent {
    protected readonly dataNames = QUESTION_DATA;

    protected override onFailure(): void {
        CoreQuestionHelper.showComponentError(this.getGiven<EventEmitter<void>>('onAbort'));
    }
}

/** A question of a type that a plug-in brings. */
@Component({
    selector: 'core-site-plugins-question',
    imports: [CoreCompileHtmlComponent],
    template: COMPILE_INIT_TEMPLATE,
})
export class CoreSitePluginsQuestionComponent extends QuestionPart {
    protected getHandlerName(): string {
        return CoreQuestionDelegate.getHandlerName(`qtype_${this.getGiven<AttemptQuestion>('question').type}`);
    }
}

/** What a behaviour adds to questions. */
@Component({
    selector: 'core-site-plugins-question-behaviour',
    imports: [CoreCompileHtmlComponent],
    template: COMPILE_INIT_TEMPLATE,
})
export class CoreSitePluginsQuestionBehaviourComponent extends QuestionPart {
    protected getHandlerName(): string {
        const preferred = this.getGiven<string>('preferredBehaviour');
        const behaviour = CoreQuestionDelegate.getBehaviour(this.getGiven<AttemptQuestion>('question'), preferred);

        return CoreQuestionBehaviourDelegate.getHandlerName(behaviour);
    }
}
