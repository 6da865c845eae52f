import { Component } from '@angular/core';
import { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';
import type { QuestionHiddenInput } from '@core/features/question/services/types';
import { QUESTION_PARTS } from '../../common/parts';

/** Something to read between the questions. */
@Component({
    selector: 'addon-qtype-description',
    imports: [QUESTION_PARTS],
    templateUrl: 'description.html',
})
export class AddonQtypeDescriptionComponent extends CoreQuestionBaseComponent {
    /** Tells the site that the learner had the text on the screen. */
    seenInput?: QuestionHiddenInput;

    constructor() {
        super('AddonQtypeDescriptionComponent');
    }

    protected override init(): void {
        const input = this.initComponent()?.querySelector<HTMLInputElement>('input[type="hidden"][name*="seen"]');
        if (input) {
            this.seenInput = { name: input.name, value: input.value };
        }
    }
}
