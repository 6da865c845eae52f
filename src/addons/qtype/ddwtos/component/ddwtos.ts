/*
 * Shows a text with gaps, using the template that the dragging types share. The base class does
 * the work around the engine, from collecting the fields to destroying it; this class only creates
 * it.
 */
import { Component } from '@angular/core';
import type { QuestionDraggingData } from '@core/site-protocol/question-dragging';
import { DRAGGING_PARTS, DraggingComponent } from '../../dragging/component';
import { AddonQtypeDdwtosQuestion } from '../classes/ddwtos';

/** A text with gaps, and the words to drag into them. */
@Component({
    selector: 'addon-qtype-ddwtos',
    imports: [DRAGGING_PARTS],
    templateUrl: '../../dragging/dragging.html',
    styleUrl: 'ddwtos.scss',
})
export class AddonQtypeDdwtosComponent extends DraggingComponent {
    constructor() {
        super('AddonQtypeDdwtosComponent');
    }

    /**
     * The engine needs no more of the data than the flag, and a missing flag counts as an answer
     * that can be changed.
     */
    protected override createEngine(
        root: HTMLElement,
        fields: HTMLInputElement[],
        data: QuestionDraggingData,
    ): AddonQtypeDdwtosQuestion {
        return new AddonQtypeDdwtosQuestion(root, fields, !!data.readonly);
    }
}
