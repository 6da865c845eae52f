import { Directive, ElementRef, inject, NgZone, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';
import { getDraggingData, type QuestionDraggingData } from '@core/site-protocol/question-dragging';

/** What the shared template needs. */
export const DRAGGING_PARTS = [CoreFormatTextDirective, TranslatePipe] as const;

/** One of the site's hidden fields, which hold the answer. */
interface AnswerField {
    name: string;
    value: string;

    /** How it was marked. */
    className: string;
    place?: string;
    choice?: string;
}

/**
 * Base of the types that are answered by dragging. Their engines work on the question's rendered text; the fields of the
 * answer stand outside of it, since a text can be rendered anew.
 */
@Directive()
export abstract class DraggingComponent extends CoreQuestionBaseComponent {
    fields: AnswerField[] = [];
    data: QuestionDraggingData = {};

    protected readonly questionTextEl = viewChild<unknown, ElementRef<HTMLElement>>('questiontext', {
        read: ElementRef,
    });
    private readonly zone = inject(NgZone);
    private engine?: { destroy(): void };

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.engine?.destroy();
    }

    protected abstract createEngine(
        root: HTMLElement,
        fields: HTMLInputElement[],
        data: QuestionDraggingData,
    ): { destroy(): void };

    protected override init(): void {
        const content = this.initOriginalTextComponent('.formulation')?.querySelector('.formulation');
        if (!this.question || !content) {
            return;
        }

        const { amdArgs, initObjects } = this.question;
        const data = getDraggingData(amdArgs, initObjects);
        this.data = { ...data, readonly: data.readonly || this.review };

        for (const input of content.querySelectorAll<HTMLInputElement>('input[data-place], input[data-choice]')) {
            const { name, value, className, dataset } = input;
            this.fields.push({ name, value, className, place: dataset['place'], choice: dataset['choice'] });
            input.remove();
        }
        this.question.text = content.innerHTML;
    }

    /** Runs whenever the text has been rendered. */
    protected start(): void {
        const root = this.questionTextEl()?.nativeElement;
        // The engine replaces what it finds.
        if (!root?.querySelector('.drag')) {
            return;
        }

        const fields = [...this.hostElement.querySelectorAll<HTMLInputElement>(':scope > input[type="hidden"]')];
        this.engine?.destroy();
        this.engine = this.zone.runOutsideAngular(() => this.createEngine(root, fields, this.data));
    }
}
