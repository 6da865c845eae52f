import { Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';

/** What the learner reads when answers could not be saved on the site. */
@Component({
    selector: 'addon-mod-quiz-connection-error',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        <ion-item lines="none" class="ion-text-wrap" role="alert">
            <ion-label>
                {{ (isKept ? 'addon.mod_quiz.connectionerror' : 'addon.mod_quiz.connectionerrorfull') | translate }}
            </ion-label>
        </ion-item>
    `,
})
export class AddonModQuizConnectionErrorComponent {
    /** Whether the answers are on the device. */
    @Input() isKept = true;
}
