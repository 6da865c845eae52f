import { NgTemplateOutlet } from '@angular/common';
import { Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import type { AttemptQuestion } from '@core/features/question/services/types';
import type { AttemptSummary } from '../../classes/attempt-summary';
import { getQuestionStateIcon } from '../question-state-icon';

/** All questions of an attempt, and what stands in the way of handing it in. */
@Component({
    selector: 'addon-mod-quiz-summary',
    imports: [BASIC_PARTS, LIST_PARTS, NgTemplateOutlet],
    templateUrl: './summary.html',
    styleUrl: './summary.scss',
})
export class AddonModQuizSummaryComponent {
    @Input({ required: true }) summary!: AttemptSummary;

    /** Goes back to a question. Without it nobody can. */
    @Input() open?: (question: AttemptQuestion) => Promise<void>;

    protected readonly getIcon = getQuestionStateIcon;
}
