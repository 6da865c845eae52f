/*
 * Shows a gap text by the HTML that the site made, so the lists come with the text. The base class
 * calls in twice: first to take the text, then once it is rendered.
 */
import { Component } from '@angular/core';
import { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import { QUESTION_PARTS } from '../../common/parts';

/** A text with lists in its gaps, as the site wrote it. */
@Component({
    selector: 'addon-qtype-gapselect',
    imports: [QUESTION_PARTS],
    templateUrl: 'gapselect.html',
})
export class AddonQtypeGapSelectComponent extends CoreQuestionBaseComponent {
    constructor() {
        super('AddonQtypeGapSelectComponent');
    }

    protected override init(): void {
        this.initOriginalTextComponent('.qtext');
    }

    /**
     * The icons are part of that HTML and exist only now, so their clicks can't be bound in a
     * template.
     */
    protected override questionRendered(): void {
        const { component, componentId, contextLevel, contextInstanceId, courseId } = this;

        CoreQuestionHelper.treatCorrectnessIconsClicks(
            this.hostElement,
            component,
            componentId,
            contextLevel,
            contextInstanceId,
            courseId,
        );
    }
}
