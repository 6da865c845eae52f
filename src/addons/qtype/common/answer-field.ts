/*
 * Renders one text answer as a native input and, next to it, the sign for its correctness. A
 * single object supplies everything: the name under which a form sends the answer, its value,
 * whether it can be edited, and the class and icon of the mark. An empty id is left off the
 * element, instead of being written as an empty attribute.
 */
import { Component, Input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { QuestionTextInput } from '@core/features/question/services/types';
import { QuestionMarkComponent } from './mark';

/** The field for an answer of a few words or a number, with its mark. */
@Component({
    selector: 'addon-qtype-answer-field',
    imports: [QuestionMarkComponent, TranslatePipe],
    template: `
        <input
            type="text"
            autocapitalize="none"
            autocomplete="off"
            autocorrect="off"
            spellcheck="false"
            [attr.id]="input.id || null"
            [attr.name]="input.name"
            [attr.aria-label]="'addon.qtype_shortanswer.answer' | translate"
            [class]="input.correctClass"
            [readOnly]="input.readOnly"
            [value]="input.value"
        />
        <addon-qtype-mark [mark]="input" />
    `,
    styles: `
        :host {
            display: flex;
            flex: 1 1 12rem;
            min-width: 0;
            align-items: center;
            gap: var(--core-space-1);
        }

        input {
            flex: 1;
            min-width: 0;
        }
    `,
})
export class QuestionAnswerFieldComponent {
    /**
     * Passed on to the mark as well, which shows nothing unless the object has an icon.
     */
    @Input({ required: true }) input!: QuestionTextInput;
}
