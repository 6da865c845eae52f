import { Component, ElementRef, Input, type OnInit, type Type, ViewChild } from '@angular/core';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { CoreDynamicComponent } from '@core/components/dynamic-component/dynamic-component';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreSites } from '@core/services/sites';
import { CoreForms } from '@core/singletons/forms';
import { ModalController } from '@core/singletons/ionic';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModQuizAccessRuleDelegate } from '../../services/access-rules-delegate';
import type { QuizAttempt, QuizPreflightData, QuizRecord } from '../../services/types';

interface PreflightPart {
    component: Type<object>;
    data: Record<string, unknown>;
}

/** Shows what a quiz's rules have to say or to ask before an attempt. Closes with what was entered, if not given up. */
@Component({
    selector: 'addon-mod-quiz-preflight-modal',
    imports: [CoreDynamicComponent, CoreLoadingComponent, PAGE_PARTS, ReactiveFormsModule],
    templateUrl: './preflight-modal.html',
})
export class AddonModQuizPreflightModalComponent implements OnInit {
    /** Language key. */
    @Input() title!: string;
    @Input() quiz!: QuizRecord;
    @Input() attempt?: QuizAttempt;
    @Input() prefetch?: boolean;
    @Input() siteId = CoreSites.getCurrentSiteId();

    /** The names of the quiz's rules. */
    @Input() rules: string[] = [];

    @ViewChild('preflightForm') protected formElement?: ElementRef<HTMLFormElement>;

    protected readonly form = new FormGroup({});
    protected parts: PreflightPart[] = [];
    protected isLoaded = false;

    async ngOnInit(): Promise<void> {
        const parts = await Promise.all(this.rules.map(rule => ignoreErrors(this.getPart(rule))));

        this.parts = parts.filter(part => part !== undefined);
        this.isLoaded = true;
    }

    async submit(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();

        CoreForms.triggerFormSubmittedEvent(this.formElement!, false, this.siteId);
        await ModalController.dismiss(this.form.value satisfies QuizPreflightData);
    }

    async close(): Promise<void> {
        if (this.formElement) {
            CoreForms.triggerFormCancelledEvent(this.formElement, this.siteId);
        }
        // Tapped while it still opens, there is nothing to close yet.
        await ignoreErrors(ModalController.dismiss());
    }

    /** A rule that needs nothing now is left out: its empty field would replace what it knows by itself. */
    private async getPart(rule: string): Promise<PreflightPart | undefined> {
        const { quiz, attempt, prefetch, siteId, form } = this;
        const isRequired = await AddonModQuizAccessRuleDelegate.isPreflightCheckRequiredForRule(
            rule,
            quiz,
            attempt,
            prefetch,
            siteId,
        );
        const component = isRequired && (await AddonModQuizAccessRuleDelegate.getPreflightComponent(rule));

        return component
            ? { component: component as Type<object>, data: { rule, quiz, attempt, prefetch, siteId, form } }
            : undefined;
    }
}
