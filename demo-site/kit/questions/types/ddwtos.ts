/*
 * Shows a text with a drop target in each gap, the words to drag, and a hidden field per gap that
 * holds the number of its word. Fields, completeness and grading come from `defineGaps`.
 */
import { markClass } from '../marks';
import type { QuestionType } from '../question';
import { renderDraggingScript, renderItems, renderPlaceField } from './dragging';
import { defineGaps, fillGaps, type Gaps, getGaps, getGroup, isRightWord } from './gaps';

/** Gaps with words to drag into them. */
export interface DragWords extends Gaps {
    type: 'ddwtos';
}

export const ddwtos: QuestionType<DragWords> = {
    ...defineGaps<DragWords>((question, view) => {
        const text = fillGaps(
            question,
            view.html(question.text),
            ({ place, word }) => `<span class="drop" data-place="${place}" data-group="${getGroup(word)}"></span>`,
        );
        // `choice` counts along the mixed list, because `isRightWord` looks a response up there. A
        // word that is used again and again gets 0 copies, which means any number.
        const items = question.words.map((word, index) => ({
            choice: index + 1,
            group: getGroup(word),
            content: word.text,
            copies: word.isInfinite ? 0 : 1,
        }));
        const fields = getGaps(question).map(gap =>
            renderPlaceField(view, `p${gap.place}`, markClass(view, Number(isRightWord(question, gap, view.response)))),
        );

        return `<div class="qtext">${text}</div>\n${renderItems(items)}\n${fields.join('')}`;
    }),
    scripts: (_question, view) => renderDraggingScript('ddwtos', view),
};
