import { Directive, ElementRef, inject, NgZone, type OnDestroy, viewChild } from '@angular/core';
import { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import { getDraggingData, type QuestionDraggingData } from '@core/site-protocol/question-dragging';
import { CoreDomUtils } from '@core/services/utils/dom';

/** One of the site's hidden fields, which hold the answer. */
interface AnswerField {
    name: string;
    value: string;
    mark: string;
    place?: string;
    choice?: string;
}

/**
 * Base of the types that are answered by dragging. Their engines work on the question's rendered text; the fields of the
 * answer stand outside of it, since a text can be rendered anew.
 */
@Directive()
export abstract class DraggingComponent extends CoreQuestionBaseComponent implements OnDestroy {
    fields: AnswerField[] = [];
    data: QuestionDraggingData = {};
    howTo = 'addon.qtype_dragging.howto';

    protected readonly questionTextEl = viewChild('questiontext', { read: ElementRef<HTMLElement> });
    private readonly zone = inject(NgZone);
    private engine?: { destroy(): void };

    ngOnDestroy(): void {
        this.engine?.destroy();
    }

    protected override init(): void {
        const { question } = this;
        if (!question) {
            return;
        }

        const content = CoreDomUtils.convertToElement(question.html).querySelector('.formulation');
        if (!content?.querySelector('.drags')) {
            this.logger.warn('Aborting because of an error parsing question.', question.slot);

            return CoreQuestionHelper.showComponentError(this.onAbort);
        }

        this.data = getDraggingData(question.amdArgs, question.initObjects);
        this.fields = [...content.querySelectorAll<HTMLInputElement>('input[data-place], input[data-choice]')].map(
            ({ name, value, className, dataset }) => ({
                name,
                value,
                mark: className,
                place: dataset['place'],
                choice: dataset['choice'],
            }),
        );
        content.querySelectorAll('input, .validationerror, .im-controls').forEach(element => element.remove());
        question.text = content.innerHTML;
    }

    protected abstract createEngine(
        root: HTMLElement,
        fields: HTMLInputElement[],
        data: QuestionDraggingData,
    ): { destroy(): void };

    /** Runs whenever the text has been rendered. */
    protected start(): void {
        const root = this.questionTextEl()?.nativeElement;
        if (!root?.querySelector('.drag')) {
            return;
        }

        const fields = [...this.hostElement.querySelectorAll<HTMLInputElement>(':scope > input[type="hidden"]')];
        this.engine?.destroy();
        this.engine = this.zone.runOutsideAngular(() => this.createEngine(root, fields, this.data));
    }
}
