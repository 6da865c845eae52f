import { Component, type OnInit } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreTime } from '@core/singletons/time';
import { AddonModQuizPreflightPart } from '../classes/preflight-part';

/** How long the user has for the attempt. */
@Component({
    selector: 'addon-mod-quiz-access-time-limit',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        <ion-item class="ion-text-wrap" lines="none">
            <ion-label>
                <h2>{{ 'addon.mod_quiz.confirmstartheader' | translate }}</h2>
                <p>{{ 'addon.mod_quiz.confirmstart' | translate: { $a: readableTimeLimit } }}</p>
            </ion-label>
        </ion-item>
    `,
})
export class AddonModQuizAccessTimeLimitComponent extends AddonModQuizPreflightPart implements OnInit {
    protected readableTimeLimit = '';

    ngOnInit(): void {
        if (this.quiz.timelimit) {
            this.readableTimeLimit = CoreTime.formatTime(this.quiz.timelimit);
        }
    }
}
