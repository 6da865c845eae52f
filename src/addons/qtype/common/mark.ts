import { Component, Input } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import type { QuestionCorrectness } from '@core/features/question/services/types';

/** The sign for right, partly right or wrong; nothing where an answer has no mark. */
@Component({
    selector: 'addon-qtype-mark',
    imports: [BASIC_PARTS],
    template: `
        @if (mark?.correctIcon; as icon) {
            <ion-icon
                role="img"
                [name]="icon"
                [color]="mark?.correctIconColor"
                [attr.aria-label]="'core.question.' + mark?.correctClass?.replace('core-question-', '') | translate"
            />
        }
    `,
    styles: ':host:empty { display: none; }',
})
export class QuestionMarkComponent {
    @Input() mark?: QuestionCorrectness;
}
