/*
 * Asks for the quiz password as one part of the preflight form. The control is made with the
 * component and joins the shared form on init, under the name by which the password rule later
 * looks for it in the preflight data.
 */
import { Component, type OnInit } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreShowPasswordComponent } from '@core/components/show-password/show-password';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import { QUIZ_PASSWORD_FIELD } from '@core/site-protocol/quiz';
import { AddonModQuizPreflightPart } from '../classes/preflight-part';

/** The field for the password of a quiz. */
@Component({
    selector: 'addon-mod-quiz-access-password',
    imports: [BASIC_PARTS, CoreAutoFocusDirective, CoreShowPasswordComponent, FORM_PARTS, ReactiveFormsModule],
    template: `
        <p>{{ 'addon.mod_quiz.requirepasswordmessage' | translate }}</p>
        <core-show-password [name]="field">
            <ion-input
                type="password"
                fill="outline"
                labelPlacement="stacked"
                autocomplete="off"
                [name]="field"
                [label]="'addon.mod_quiz.quizpassword' | translate"
                [core-auto-focus]="true"
                [formControl]="password"
            />
        </core-show-password>
    `,
})
export class AddonModQuizAccessPasswordComponent extends AddonModQuizPreflightPart implements OnInit {
    protected readonly field = QUIZ_PASSWORD_FIELD;
    /**
     * Starts as an empty string and not as undefined, and only undefined lets the password rule
     * fill in the remembered one.
     */
    protected readonly password = new FormControl('');

    ngOnInit(): void {
        // Without a form the field is still drawn, but its value reaches no one.
        this.form?.addControl(this.field, this.password);
    }
}
