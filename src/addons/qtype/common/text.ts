/*
 * Saves the question types from repeating the same bindings for each formatted text. The text
 * itself is passed in, while its context is read from the question component that shows it.
 */
import { Component, Input } from '@angular/core';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';

/** A text of a question, with the question's files and filters: `<addon-qtype-text [of]="this" [text]="row.text" />`. */
@Component({
    selector: 'addon-qtype-text',
    imports: [CoreFormatTextDirective],
    template: `
        <core-format-text
            kind="question"
            [component]="of.component"
            [componentId]="of.componentId"
            [contextLevel]="of.contextLevel"
            [contextInstanceId]="of.contextInstanceId"
            [courseId]="of.courseId"
            [text]="text"
        />
    `,
    styles: ':host { display: block; }',
})
export class QuestionTextComponent {
    /**
     * Templates pass "this"; component, context and course are all taken from it.
     */
    @Input({ required: true }) of!: CoreQuestionBaseComponent;
    @Input() text?: string;
}
