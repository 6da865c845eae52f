/*
 * Displays a calculated question by leaving its preparation to the base component and its layout
 * to the template, which draws on the shared question parts.
 */
import { Component } from '@angular/core';
import { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';
import { QUESTION_PARTS } from '../../common/parts';
import { toWords } from '../../common/words';

/** A question, a field for its result, and the units to choose from. */
@Component({
    selector: 'addon-qtype-calculated',
    imports: [QUESTION_PARTS],
    templateUrl: 'calculated.html',
    styleUrl: 'calculated.scss',
})
export class AddonQtypeCalculatedComponent extends CoreQuestionBaseComponent {
    /**
     * A template can only reach members of its class, so the imported function is exposed as one.
     */
    protected readonly toWords = toWords;

    constructor() {
        super('AddonQtypeCalculatedComponent');
    }

    protected override init(): void {
        this.initCalculatedComponent();
    }
}
