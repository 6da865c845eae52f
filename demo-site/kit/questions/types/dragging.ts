import type { QuestionDraggingData } from '../../../../src/core/site-protocol/question-dragging';
import type { QuestionView } from '../question';

interface Item {
    choice: number;
    group: number;
    /** HTML */
    content: string;
    /** How often it can be used; 0 for any number. */
    copies?: number;
}

/** What can be dragged. */
export function renderItems(items: Item[]): string {
    const drags = items.map(
        ({ choice, group, content, copies = 1 }) =>
            `<span class="drag" data-choice="${choice}" data-group="${group}"${copies === 1 ? '' : ` data-copies="${copies}"`}>${content}</span>`,
    );

    return `<div class="drags">${drags.join(' ')}</div>`;
}

/** A hidden field that holds what lies at a place, or where a marker lies. */
export function renderPlaceField(view: QuestionView, name: string, mark: string): string {
    const kind = name.startsWith('p') ? 'place' : 'choice';

    return `<input type="hidden" name="${view.prefix}${name}" id="${view.prefix}${name}" value="${view.response[name] ?? ''}" data-${kind}="${name.slice(1)}"${mark && ` class="${mark}"`}>`;
}

/** The script that sets the question up in a browser. */
export function renderDraggingScript(type: string, view: QuestionView, more: QuestionDraggingData = {}): string {
    const data = JSON.stringify({ readonly: view.isReadOnly, ...more });

    return view.isOld
        ? `<script>Q.qtype_${type}.init_question(${data});</script>`
        : `<script>require(["qtype_${type}/question"], function(amd) { amd.init("${view.id}", ${data}); });</script>`;
}
