/*
 * Connects the shared dragging screen to the engine for places on a picture. The template and the
 * base class are common to the dragging types; what this one adds is its styles and its engine.
 */
import { Component } from '@angular/core';
import type { QuestionDraggingData } from '@core/site-protocol/question-dragging';
import { DRAGGING_PARTS, DraggingComponent } from '../../dragging/component';
import { AddonQtypeDdImageOrTextQuestion } from '../classes/ddimageortext';

/** A picture, and what to drag to the places on it. */
@Component({
    selector: 'addon-qtype-ddimageortext',
    imports: [DRAGGING_PARTS],
    templateUrl: '../../dragging/dragging.html',
    styleUrl: 'ddimageortext.scss',
})
export class AddonQtypeDdImageOrTextComponent extends DraggingComponent {
    constructor() {
        super('AddonQtypeDdImageOrTextComponent');
    }

    /**
     * Supplies the engine of this type, which builds the picture and its places as soon as it is
     * constructed.
     */
    protected override createEngine(
        root: HTMLElement,
        fields: HTMLInputElement[],
        data: QuestionDraggingData,
    ): AddonQtypeDdImageOrTextQuestion {
        return new AddonQtypeDdImageOrTextQuestion(root, fields, data);
    }
}
