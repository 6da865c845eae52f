import { Component } from '@angular/core';
import { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';
import { QUESTION_PARTS } from '../../common/parts';

/** A question and a field for a few words, which may stand within the question. */
@Component({
    selector: 'addon-qtype-shortanswer',
    imports: [QUESTION_PARTS],
    templateUrl: 'shortanswer.html',
    styles: 'addon-qtype-answer-field { margin-top: var(--core-space-2); }',
})
export class AddonQtypeShortAnswerComponent extends CoreQuestionBaseComponent {
    constructor() {
        super('AddonQtypeShortAnswerComponent');
    }

    protected override init(): void {
        this.initInputTextComponent();
    }
}
