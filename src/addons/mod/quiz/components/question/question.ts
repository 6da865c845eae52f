import { Component, EventEmitter, Input, type OnInit, Output, ViewChild } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreQuestionComponent } from '@core/features/question/components/question/question';
import { CoreQuestion } from '@core/features/question/services/question';
import type { AttemptQuestion, QuestionBehaviourButton } from '@core/features/question/services/types';
import { Translate } from '@core/singletons/translate';
import { QUIZ_COMPONENT } from '../../component';
import { AddonModQuizHelper } from '../../services/quiz-helper';
import type { QuizAttempt, QuizRecord } from '../../services/types';
import { getQuestionStateIcon } from '../question-state-icon';

/** One question on a page of an attempt or its review: its number, its mark, and the question itself. */
@Component({
    selector: 'addon-mod-quiz-question',
    imports: [BASIC_PARTS, CoreFormatTextDirective, CoreQuestionComponent],
    templateUrl: './question.html',
    styleUrl: './question.scss',
    host: {
        '[id]': '"addon-mod_quiz-question-" + question.slot',
        '[class]': 'review ? question.stateClass : ""',
    },
})
export class AddonModQuizQuestionComponent implements OnInit {
    @Input({ required: true }) question!: AttemptQuestion;
    @Input({ required: true }) quiz!: QuizRecord;
    @Input({ required: true }) attempt!: QuizAttempt;

    /** Whether the answers are kept on the device until the attempt is over. */
    @Input() offline = false;
    @Input() review = false;

    /** The learner wants the site to check the answer, or begins the next try. */
    @Output() readonly buttonClicked = new EventEmitter<QuestionBehaviourButton>();

    @ViewChild(CoreQuestionComponent) readonly host?: CoreQuestionComponent;

    /** What else the site says beside the question, as markup. Only in a review. */
    protected otherInfo = '';

    ngOnInit(): void {
        this.otherInfo = this.review ? AddonModQuizHelper.getOtherInfo(this.question) : '';
    }

    /** While the learner answers, only what the site says beyond "not yet answered", such as "Tries remaining: 3". */
    protected get status(): string | undefined {
        const { state, status } = this.question;
        const usual = Translate.instant(`core.question.${CoreQuestion.getState(state ?? '').status}`);

        return this.review || (!this.offline && status !== usual) ? status : undefined;
    }

    protected readonly component = QUIZ_COMPONENT;
    protected readonly getIcon = getQuestionStateIcon;
}
