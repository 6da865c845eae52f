import {
    type AfterViewInit,
    Directive,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnDestroy,
    type OnInit,
    Output,
} from '@angular/core';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreLogger } from '@core/singletons/logger';
import { CoreTextUtils } from '@core/services/utils/text';
import { Translate } from '@core/singletons/translate';
import { CorePromisedValue } from '@core/utils/promised-value';
import { CoreQuestionHelper } from '../services/question-helper';
import type { QuestionBehaviourButton, ShownQuestion } from '../services/types';
import {
    ANSWER_FIELD,
    areUnitsFirst,
    findLabel,
    QuestionError,
    readChoiceOption,
    readFilesPlagiarism,
    readMatchRow,
    readTextInput,
    readUnitRadio,
    readUnitSelect,
} from './question-parts';

/**
 * Base of the components that show a type of question, or what a behaviour adds to it.
 *
 * The answers are read from the page's form, so what holds an answer is a native field with the site's name:
 * `[attr.name]`, since `[name]` beside `ngModel` never reaches the element.
 */
@Directive()
export abstract class CoreQuestionBaseComponent<Question extends ShownQuestion = ShownQuestion>
    implements OnInit, AfterViewInit, OnDestroy
{
    /** Its HTML has the answers that wait on the device. */
    @Input() question?: Question;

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
    @Input() preferredBehaviour?: string;

    /** A button of the behaviour that the user has pressed. */
    @Output() readonly buttonClicked = new EventEmitter<QuestionBehaviourButton>();

    /** The question can't be shown. */
    @Output() readonly onAbort = new EventEmitter<void>();

    /** Resolves when the question is on the screen with all its texts. */
    readonly rendered = new CorePromisedValue<void>();

    protected readonly hostElement: HTMLElement = inject(ElementRef).nativeElement;
    protected readonly logger: CoreLogger;

    constructor(logName: string) {
        this.logger = CoreLogger.getInstance(logName);
    }

    ngOnInit(): void {
        try {
            this.init();
        } catch (error) {
            this.logger.error('Error reading question', this.question?.slot, error);
            CoreQuestionHelper.showComponentError(this.onAbort);
        }
    }

    async ngAfterViewInit(): Promise<void> {
        try {
            await CoreDirectivesRegistry.waitDirectivesReady(this.hostElement, 'core-format-text');
            this.questionRendered();
        } finally {
            this.rendered.resolve();
        }
    }

    ngOnDestroy(): void {
        this.rendered.resolve();
    }

    /** Reads the question. Runs once, before the first look. */
    protected init(): void {
        // Behaviours show the question's record as it is.
    }

    /** Runs when all texts of the question are on the screen. */
    protected questionRendered(): void {
        // For those who work on the site's own HTML.
    }

    // Each of these reads a kind of question into its record. They give the question's elements, outside of the page, or
    // nothing when it can't be shown: the user has been told then, and `onAbort` has been emitted.

    /** Only the text. */
    protected initComponent(): HTMLElement | undefined {
        return this.read((question, element) => {
            this.hostElement.classList.add('core-question-container');
            question.text = find(element, '.qtext', 'of an error parsing question.').innerHTML;
        });
    }

    /** One field for words or numbers. */
    protected initInputTextComponent(): HTMLElement | undefined {
        const element = this.initComponent();

        return (
            element &&
            this.read(question => {
                question.input = readTextInput(find<HTMLInputElement>(element, ANSWER_FIELD, "couldn't find input."));

                if (question.input.isInline) {
                    const text = element.querySelector<HTMLElement>('.qtext')!;
                    CoreQuestionHelper.replaceCorrectnessClasses(text);
                    CoreQuestionHelper.treatCorrectnessIcons(text);
                    const field = text.querySelector(ANSWER_FIELD)!;
                    if (!field.matches('[aria-label], [aria-labelledby]') && !findLabel(text, field.id)) {
                        field.setAttribute('aria-label', Translate.instant('core.question.answer'));
                    }
                    question.text = text.innerHTML;
                }
            }, element)
        );
    }

    /** A field for numbers, with units in a list or to choose from with buttons. */
    protected initCalculatedComponent(): HTMLElement | undefined {
        const element = this.initInputTextComponent();
        if (element && !this.treatCalculatedSelectUnits(element)) {
            this.treatCalculatedRadioUnits(element);
        }

        return element;
    }

    /** Whether the units stand in a list. */
    protected treatCalculatedSelectUnits(element: HTMLElement): boolean {
        const { question } = this;
        const select = readUnitSelect(element);
        if (!question || !select) {
            return false;
        }

        question.select = select;
        question.selectFirst = areUnitsFirst(question, element, element.querySelector('select[name*="unit"]')!);

        return true;
    }

    /** Whether the units can be chosen with buttons, also when these can't be read. */
    protected treatCalculatedRadioUnits(element: HTMLElement): boolean {
        const radios = [...element.querySelectorAll<HTMLInputElement>('input[type="radio"]')];
        if (!this.question || !radios.length) {
            return false;
        }

        this.read(question => {
            question.options = [];
            for (const radio of radios) {
                question.optionsName = radio.name;
                question.options.push(readUnitRadio(element, radio));
            }

            question.unit = question.options.findLast(({ checked }) => checked)?.value;
            question.optionsFirst = areUnitsFirst(question, element, radios[0]);
        }, element);

        return true;
    }

    /** Answers to choose from: one, or several. */
    protected initMultichoiceComponent(): HTMLElement | undefined {
        const element = this.initComponent();

        return (
            element &&
            this.read(question => {
                const inputs = [
                    ...element.querySelectorAll<HTMLInputElement>(
                        '.answer input:is([type="radio"], [type="checkbox"])',
                    ),
                ];
                if (!inputs.length) {
                    throw new QuestionError("because couldn't find options.");
                }

                question.prompt = element.querySelector('.prompt')?.innerHTML;
                question.isMultiple = inputs[0].type === 'checkbox';
                question.options = inputs.map(input => readChoiceOption(element, input));
                question.optionsName = inputs[0].name;
                question.singleChoiceModel = question.isMultiple
                    ? undefined
                    : question.options.find(({ checked }) => checked)?.value;
            }, element)
        );
    }

    /** Pairs: texts, each with a list to choose from. */
    protected initMatchComponent(): HTMLElement | undefined {
        const element = this.initComponent();

        return (
            element &&
            this.read(question => {
                const rows = element.querySelectorAll('table.answer tr');
                if (!rows.length) {
                    throw new QuestionError("because couldn't find any row.");
                }

                question.rows = [];
                rows.forEach(row => question.rows!.push(readMatchRow(row)));
                question.loaded = true;
            }, element)
        );
    }

    /** A part of the site's HTML, with the fields in it. Show it with `kind="question"`. */
    protected initOriginalTextComponent(contentSelector: string): HTMLElement | undefined {
        return this.read((question, element) => {
            const content = find(element, contentSelector, 'of an error parsing question.');
            // The host shows the first and the last of these.
            content
                .querySelectorAll('input[name*="sequencecheck"], .validationerror, .im-controls')
                .forEach(part => part.remove());

            CoreQuestionHelper.replaceCorrectnessClasses(element);
            CoreQuestionHelper.replaceFeedbackClasses(element);
            CoreQuestionHelper.treatCorrectnessIcons(element);
            question.text = content.innerHTML;
        });
    }

    /** What a check for copied texts found in an essay and its files. */
    protected handleEssayPlagiarism(element: HTMLElement): void {
        const { question } = this;
        if (!question) {
            return;
        }

        question.answerPlagiarism = element.querySelector('.answer .core_plagiarism_links')?.innerHTML;
        if (question.attachments?.length) {
            question.attachmentsPlagiarisms = readFilesPlagiarism(question, element);
        }
    }

    private read(
        fill: (question: Question, element: HTMLElement) => void,
        element?: HTMLElement,
    ): HTMLElement | undefined {
        const { question } = this;
        if (!question) {
            return undefined;
        }

        element ??= CoreTextUtils.convertToElement(question.html);

        try {
            fill(question, element);

            return element;
        } catch (error) {
            if (!(error instanceof QuestionError)) {
                throw error;
            }

            this.logger.warn(`Aborting ${error.message}`, question.slot);
            CoreQuestionHelper.showComponentError(this.onAbort);

            return undefined;
        }
    }
}

function find<Match extends HTMLElement = HTMLElement>(element: HTMLElement, selector: string, reason: string): Match {
    const match = element.querySelector<Match>(selector);
    if (!match) {
        throw new QuestionError(`because ${reason}`);
    }

    return match;
}
