/*
 * Shows a marker question with the template that the dragging types share. The base class collects
 * the site's fields and starts an engine when the text has been rendered; this class decides which
 * engine that is.
 */
import { Component } from '@angular/core';
import type { QuestionDraggingData } from '@core/site-protocol/question-dragging';
import { DRAGGING_PARTS, DraggingComponent } from '../../dragging/component';
import { AddonQtypeDdMarkerQuestion } from '../classes/ddmarker';

/** A picture, and the markers to drag onto it. */
@Component({
    selector: 'addon-qtype-ddmarker',
    imports: [DRAGGING_PARTS],
    templateUrl: '../../dragging/dragging.html',
    styleUrl: 'ddmarker.scss',
})
export class AddonQtypeDdMarkerComponent extends DraggingComponent {
    constructor() {
        super('AddonQtypeDdMarkerComponent');
    }

    /**
     * Passes on the whole data, because the engine reads the zones as well as the read-only flag.
     */
    protected override createEngine(
        root: HTMLElement,
        fields: HTMLInputElement[],
        data: QuestionDraggingData,
    ): AddonQtypeDdMarkerQuestion {
        return new AddonQtypeDdMarkerQuestion(root, fields, data);
    }
}
