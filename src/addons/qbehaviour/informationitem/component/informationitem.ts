/*
 * Puts the question's "seen" input back into the page as a hidden field, so that reading the
 * form's answers picks it up under the site's own name and value. Without such an input it renders
 * nothing.
 */
import { Component } from '@angular/core';
import { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';

/** Tells the site that the learner has seen the question. */
@Component({
    selector: 'addon-qbehaviour-informationitem',
    template: `
        @if (question?.behaviourSeenInput; as input) {
            <input type="hidden" [attr.name]="input.name" [attr.value]="input.value" />
        }
    `,
})
export class AddonQbehaviourInformationItemComponent extends CoreQuestionBaseComponent {
    constructor() {
        super('AddonQbehaviourInformationItemComponent');
    }
}
