import { Component } from '@angular/core';
import { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';
import { CORRECTNESS } from '@core/features/question/services/question-helper/correctness';
import type { QuestionCorrectness, QuestionMatchRow } from '@core/features/question/services/types';
import { QUESTION_PARTS } from '../../common/parts';
import { toWords } from '../../common/words';

/** Texts, each with a list of answers to choose from. */
@Component({
    selector: 'addon-qtype-match',
    imports: [QUESTION_PARTS],
    templateUrl: 'match.html',
    styleUrl: 'match.scss',
})
export class AddonQtypeMatchComponent extends CoreQuestionBaseComponent {
    protected readonly toWords = toWords;

    constructor() {
        super('AddonQtypeMatchComponent');
    }

    protected override init(): void {
        this.initMatchComponent();
    }

    protected getMark({ isCorrect }: QuestionMatchRow): QuestionCorrectness | undefined {
        return isCorrect === undefined ? undefined : CORRECTNESS[isCorrect ? 'correct' : 'incorrect'];
    }

    /** The site says "Answer 2". What the row is about follows, or screen readers would have to go back for it. */
    protected getLabel({ accessibilityLabel, text }: QuestionMatchRow): string {
        return [accessibilityLabel, text].map(toWords).filter(Boolean).join(': ');
    }
}
