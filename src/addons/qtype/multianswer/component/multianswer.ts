/*
 * Shows the question's own HTML instead of building fields from parsed data, because the fields
 * stand in the middle of the text. The base class drives it: init picks the piece of HTML to show,
 * and questionRendered then makes the correctness icons in it react to clicks.
 */
import { Component } from '@angular/core';
import { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import { QUESTION_PARTS } from '../../common/parts';

/** A text with questions of several kinds in it, as the site wrote it. */
@Component({
    selector: 'addon-qtype-multianswer',
    imports: [QUESTION_PARTS],
    templateUrl: 'multianswer.html',
})
export class AddonQtypeMultiAnswerComponent extends CoreQuestionBaseComponent {
    constructor() {
        super('AddonQtypeMultiAnswerComponent');
    }

    protected override init(): void {
        // The selector names the element that holds both the text and its fields.
        this.initOriginalTextComponent('.formulation');
    }

    protected override questionRendered(): void {
        const { component, componentId, contextLevel, contextInstanceId, courseId } = this;

        // The icons come with the site's HTML, where Angular binds no events, so their clicks are
        // handled through the host element.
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
