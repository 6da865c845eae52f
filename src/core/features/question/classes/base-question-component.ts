import {
    type AfterViewInit,
    Directive,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnInit,
    Output,
} from '@angular/core';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreLogger } from '@core/singletons/logger';
import { CorePromisedValue } from '@core/utils/promised-value';
import type { QuestionBehaviourButton, ShownQuestion } from '../services/types';

/**
 * Base of the components that show a type of question, or what a behaviour adds to it.
 *
 * The answers are read from the page's form, so what holds an answer is a native field with the site's name:
 * `[attr.name]`, since `[name]` beside `ngModel` never reaches the element.
 */
@Directive()
export abstract class CoreQuestionBaseComponent<Question extends ShownQuestion = ShownQuestion>
    implements OnInit, AfterViewInit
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
        this.init();
    }

    async ngAfterViewInit(): Promise<void> {
        await CoreDirectivesRegistry.waitDirectivesReady(this.hostElement, 'core-format-text');
        this.questionRendered();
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
}
