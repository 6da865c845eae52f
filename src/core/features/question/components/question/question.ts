import {
    ChangeDetectorRef,
    Component,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnDestroy,
    type OnInit,
    Output,
    type QueryList,
    type Type,
    ViewChildren,
} from '@angular/core';
import { CoreDynamicComponent } from '@core/components/dynamic-component/dynamic-component';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreLogger } from '@core/singletons/logger';
import { parseQuestionFieldName } from '@core/site-protocol/question';
import { CorePromisedValue } from '@core/utils/promised-value';
import type { CoreQuestionBaseComponent } from '../../classes/base-question-component';
import { CoreQuestionBehaviourDelegate } from '../../services/behaviour-delegate';
import { CoreQuestion } from '../../services/question';
import { CoreQuestionDelegate } from '../../services/question-delegate';
import { CoreQuestionHelper } from '../../services/question-helper';
import type { AttemptQuestion, QuestionBehaviourButton, QuestionHiddenInput } from '../../services/types';

/**
 * Shows a question of an attempt, with the answer that waits on the device. Its fields belong to the form around it.
 *
 *     <core-question [question]="question" [component]="component" [componentId]="cmId" [attemptId]="attempt.id" … />
 */
@Component({
    selector: 'core-question',
    imports: [BASIC_PARTS, CoreDynamicComponent, CoreFormatTextDirective],
    templateUrl: 'question.html',
    styleUrls: ['question.scss', 'fields.scss'],
})
export class CoreQuestionComponent implements OnInit, OnDestroy {
    /** What it holds already as `localAnswers` is shown instead of what waits on the device. */
    @Input() question?: AttemptQuestion;

    /** Who owns the attempt, and which one of it. */
    @Input() component?: string;
    @Input() componentId?: number;
    @Input() attemptId?: number;

    /** Whether answers may wait on the device. */
    @Input() offlineEnabled = false;
    @Input() contextLevel?: string;
    @Input() contextInstanceId?: number;
    @Input() courseId?: number;

    /** The attempt is over, and the learner looks at it. */
    @Input() review = false;
    @Input() preferredBehaviour = '';

    /** A button that needs the site: it checks the answer, or begins the next try. */
    @Output() readonly buttonClicked = new EventEmitter<QuestionBehaviourButton>();

    /** The question can't be shown. */
    @Output() readonly onAbort = new EventEmitter<void>();

    @ViewChildren(CoreDynamicComponent) protected parts?: QueryList<CoreDynamicComponent>;

    data: Record<string, unknown> = {};
    behaviourComponents: Type<unknown>[] = [];
    seqCheck: Partial<QuestionHiddenInput> = {};

    /** The question as the components change it. The page's own record stays as the site sent it. */
    protected shown?: AttemptQuestion;
    protected typeComponent?: Type<object>;
    protected validationError?: string;
    protected isSupported = true;

    /** Those that can be used now. */
    protected buttons: QuestionBehaviourButton[] = [];

    private readonly readiness = new CorePromisedValue<void>();
    private readonly changeDetector = inject(ChangeDetectorRef);
    private readonly logger = CoreLogger.getInstance('CoreQuestionComponent');

    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private isAborted = false;

    constructor() {
        CoreDirectivesRegistry.register(this.element, this);
        // Until all fields are there, the answer would look as if the learner had cleared it: nobody reads it.
        this.element.ariaBusy = 'true';
        this.onAbort.subscribe(() => {
            this.isAborted = true;
            if (this.loaded) {
                // Its part may be about to be drawn.
                void Promise.resolve().then(() => this.giveUp());
            }
        });
    }

    get loaded(): boolean {
        return this.readiness.isResolved();
    }

    async ngOnInit(): Promise<void> {
        try {
            if (this.question) {
                await this.load({ ...this.question });
            }
        } catch (error) {
            this.logger.error('Error showing question', this.question?.slot, error);
            CoreQuestionHelper.showComponentError(this.onAbort);
        } finally {
            if (this.isAborted) {
                this.giveUp();
            }
            this.element.ariaBusy = null;
            // Pages wait for all of their questions.
            this.readiness.resolve();
        }
    }

    ngOnDestroy(): void {
        this.readiness.resolve();
    }

    /** Resolves when the question is on the screen, or can't be shown. */
    async ready(): Promise<void> {
        await this.readiness;
    }

    /** Gives the question the check that the site wants now, from those of a page by their slots. */
    updateSequenceCheck(checks: Record<number, QuestionHiddenInput>): void {
        const check = this.question && checks[this.question.slot];

        if (check && !this.isAborted) {
            this.seqCheck = check;
            this.changeDetector.detectChanges();
        }
    }

    private async load(question: AttemptQuestion): Promise<void> {
        await Promise.all([
            CoreQuestionDelegate.handlersInitPromise,
            CoreQuestionBehaviourDelegate.handlersInitPromise,
        ]);
        const typeComponent = await CoreQuestionDelegate.getComponent(question);
        const seqCheck = CoreQuestionHelper.getQuestionSequenceCheckFromHtml(question.html);

        if (!typeComponent || !seqCheck) {
            return this.showTextOnly();
        }

        CoreQuestionHelper.extractQuestionScripts(question, parseQuestionFieldName(seqCheck.name)?.usageId);
        await this.loadLocalAnswers(question);
        this.validationError = this.getValidationError(question);
        this.readFeedback(question);

        const behaviour = CoreQuestionDelegate.getBehaviour(question, this.preferredBehaviour);
        this.behaviourComponents = (await CoreQuestionBehaviourDelegate.handleQuestion(behaviour, question)) ?? [];

        this.seqCheck = seqCheck;
        this.shown = question;
        this.buttons = this.review ? [] : (question.behaviourButtons ?? []).filter(({ disabled }) => !disabled);
        // Components of site plug-ins get these as they are; to others they are the outputs.
        const { buttonClicked, onAbort } = this;
        this.data = { ...this.getContext(), question, buttonClicked, onAbort };
        this.typeComponent = typeComponent as Type<object>;
        this.changeDetector.detectChanges();

        for (const { instance } of this.parts ?? []) {
            await (instance as Partial<CoreQuestionBaseComponent> | undefined)?.rendered;
        }
    }

    /** The site keeps the answer that it has. */
    private giveUp(): void {
        this.seqCheck = {};
        this.typeComponent = undefined;
        this.behaviourComponents = [];
        this.buttons = [];
        this.showTextOnly();
    }

    private showTextOnly(): void {
        const { question } = this;

        if (question) {
            const text = CoreTextUtils.convertToElement(question.html).querySelector('.qtext')?.innerHTML;
            this.shown = { ...question, text };
            this.isSupported = false;
        }
        this.changeDetector.detectChanges();
    }

    private getContext(): Record<string, unknown> {
        const { component, componentId, attemptId, contextLevel, contextInstanceId, courseId } = this;
        const { offlineEnabled, review, preferredBehaviour } = this;

        return Object.assign(
            { component, componentId, attemptId, contextLevel, contextInstanceId, courseId },
            { offlineEnabled, review, preferredBehaviour },
        );
    }

    private async loadLocalAnswers(question: AttemptQuestion): Promise<void> {
        if (this.offlineEnabled && !this.review && !question.localAnswers && this.component && this.attemptId) {
            await CoreQuestionHelper.loadLocalAnswers(question, this.component, this.attemptId);
        }

        question.localAnswers ??= {};
        CoreQuestionHelper.loadLocalAnswersInHtml(question);
    }

    /** What is wrong with the answer that is shown, if the learner can still change it. */
    private getValidationError(question: AttemptQuestion): string | undefined {
        if (this.review) {
            return undefined;
        }

        const form = CoreTextUtils.convertToElement(`<form>${question.html}</form>`).querySelector('form');
        const answers = Object.entries(CoreQuestionHelper.getAnswersFromForm(form)).map(([name, value]) => [
            CoreQuestion.removeQuestionPrefix(name),
            value,
        ]);
        const onlineError = form?.querySelector('.validationerror')?.textContent.trim();
        const error = CoreQuestionDelegate.getValidationError(question, Object.fromEntries(answers), onlineError);
        const isOnSite = !Object.keys(question.localAnswers ?? {}).length;

        return error ?? (isOnSite ? onlineError : undefined);
    }

    /** Takes out what the site says about the answer, with the button for another try. */
    private readFeedback(question: AttemptQuestion): void {
        CoreQuestionHelper.extractQuestionLastElementNotInContent(question, '.outcome', 'feedbackHtml');
        CoreQuestionHelper.extractQuestionLastElementNotInContent(question, '.comment', 'commentHtml');
        CoreQuestionHelper.extractQbehaviourRedoButton(question);

        if (question.feedbackHtml) {
            const feedback = CoreTextUtils.convertToElement(question.feedbackHtml);
            const shown = [...CoreTextUtils.convertToElement(question.html).querySelectorAll('.specificfeedback')];

            // What stands beside the chosen answer is said again below by some sites.
            for (const part of feedback.querySelectorAll('.specificfeedback')) {
                if (shown.some(({ textContent }) => textContent.trim() === part.textContent.trim())) {
                    part.remove();
                }
            }
            CoreQuestionHelper.replaceCorrectnessClasses(feedback);
            CoreQuestionHelper.treatCorrectnessIcons(feedback);
            question.feedbackHtml = feedback.innerHTML;
        }
    }
}
