import { Component } from '@angular/core';
import { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';
import type { QuestionUnitOption } from '@core/features/question/services/types';
import { QUESTION_PARTS } from '../../common/parts';
import { toWords } from '../../common/words';

/** Answers to choose from: one, or several. */
@Component({
    selector: 'addon-qtype-multichoice',
    imports: [QUESTION_PARTS],
    templateUrl: 'multichoice.html',
    styleUrl: 'multichoice.scss',
})
export class AddonQtypeMultichoiceComponent extends CoreQuestionBaseComponent {
    /** What to do: "Select one or more". */
    prompt?: string;

    constructor() {
        super('AddonQtypeMultichoiceComponent');
    }

    protected override init(): void {
        this.initMultichoiceComponent();
        this.prompt = toWords(this.question?.prompt);
    }

    choose(option: QuestionUnitOption): void {
        if (this.question?.isMultiple) {
            option.checked = !option.checked;
        } else if (this.question) {
            this.question.singleChoiceModel = option.value;
        }
    }

    /** No answer is left, then. */
    clear(): void {
        if (this.question) {
            this.question.singleChoiceModel = undefined;
            // A choice that was made in this very moment hasn't been drawn, so nothing would change for Angular.
            this.hostElement.querySelectorAll<HTMLInputElement>(':checked').forEach(radio => (radio.checked = false));
        }
    }
}
