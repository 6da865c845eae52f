/*
 * Tells the user how long an attempt may take, as a part of the preflight form that needs no
 * input. The time is made readable once, on init.
 */
import { Component, type OnInit } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreTime } from '@core/singletons/time';
import { AddonModQuizPreflightPart } from '../classes/preflight-part';

/** How long the user has for the attempt. */
@Component({
    selector: 'addon-mod-quiz-access-time-limit',
    imports: [BASIC_PARTS],
    template: `
        <h2>{{ 'addon.mod_quiz.confirmstartheader' | translate }}</h2>
        <p>{{ 'addon.mod_quiz.confirmstart' | translate: { $a: readableTimeLimit } }}</p>
    `,
})
export class AddonModQuizAccessTimeLimitComponent extends AddonModQuizPreflightPart implements OnInit {
    protected readableTimeLimit = '';

    ngOnInit(): void {
        // A limit of 0 or none leaves the text empty.
        if (this.quiz.timelimit) {
            this.readableTimeLimit = CoreTime.formatTime(this.quiz.timelimit);
        }
    }
}
