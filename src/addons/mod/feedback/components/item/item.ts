import { Component, EventEmitter, Input, Output, ViewChild } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CoreMarkRequiredComponent } from '@core/components/mark-required/mark-required';
import { CoreRecaptchaComponent } from '@core/components/recaptcha/recaptcha';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreUtils } from '@core/services/utils/utils';
import { FEEDBACK_COMPONENT } from '../../component';
import type { FeedbackFormItem } from '../../services/item-forms';

/** A question of a form, or a text between questions. */
@Component({
    selector: 'addon-mod-feedback-item',
    imports: [
        BASIC_PARTS,
        CoreFormatTextDirective,
        CoreMarkRequiredComponent,
        CoreRecaptchaComponent,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
    ],
    templateUrl: './item.html',
    styleUrl: './item.scss',
})
export class AddonModFeedbackItemComponent {
    @Input({ required: true }) item!: FeedbackFormItem;
    @Input({ required: true }) module!: CourseModuleRecord;
    @Input({ required: true }) courseId!: number;

    /** Nothing can be answered. */
    @Input() preview = false;
    @Input() offline = false;

    /** Whether what is missing is told. */
    @Input() showErrors = false;
    @Output() readonly answered = new EventEmitter<void>();

    @ViewChild(CoreRecaptchaComponent) protected captcha?: CoreRecaptchaComponent;

    protected readonly component = FEEDBACK_COMPONENT;

    /** As it is on the screen, for the list of choices, which takes its name from no other element. */
    protected question?: string;

    /** The text in the number field, and the answer that it was read as. */
    private typed?: { text: string; value: number | string };

    /** A list that folds out would hide its choices in a preview. */
    protected get control(): string {
        const { templateName } = this.item;

        return this.preview && templateName === 'multichoice-d' ? 'multichoice-r' : templateName;
    }

    protected get labelId(): string {
        return `feedback-item-${this.item.id}`;
    }

    protected get error(): string {
        const { hasError, isEmpty, value } = this.item;

        if (hasError) {
            return typeof value === 'number' ? 'addon.mod_feedback.numberoutofrange' : 'addon.mod_feedback.errornumber';
        }

        return isEmpty ? 'core.required' : '';
    }

    /** Numbers are shown and read as the user writes them. */
    protected get number(): string {
        const { value } = this.item;
        if (this.typed?.value === value) {
            // Formatting would change the text during typing: "7." would become "7", and "-0" would become "0".
            return this.typed.text;
        }

        return typeof value === 'number' ? CoreUtils.formatFloat(value) : value;
    }

    protected set number(text: string) {
        const number = CoreUtils.unformatFloat(text, true);

        this.typed = { text, value: number === false ? text : number };
        this.answer(this.typed.value);
    }

    /** Its answer counts once, and the site has seen it. */
    resetCaptcha(): void {
        this.captcha?.reset();
    }

    protected answer(value: number | string): void {
        this.item.value = value;
        this.answered.emit();
    }
}
