/*
 * Puts a drop-down list into each gap of a text, while fields, completeness and grading come from
 * `defineGaps`. A list offers only the words of its gap's group.
 */
import { markClass, markIcon } from '../marks';
import { defineGaps, fillGaps, type Gaps, getGroup, isRightWord } from './gaps';

/** Gaps with a list of words to choose from. */
export interface GapSelect extends Gaps {
    type: 'gapselect';
}

export const gapselect = defineGaps<GapSelect>((question, view) => {
    const text = fillGaps(question, view.html(question.text), gap => {
        const name = `${view.prefix}p${gap.place}`;
        const chosen = view.response[`p${gap.place}`] ?? '';
        const fraction = Number(isRightWord(question, gap, view.response));
        // The values keep the places in the whole list, which `isRightWord` needs: if words 1 and
        // 3 share the group, the values are 1 and 3, not 1 and 2. The empty option in front stands
        // for no answer.
        const options = question.words.flatMap((word, index) =>
            getGroup(word) === getGroup(gap.word)
                ? [
                      `<option value="${index + 1}"${String(index + 1) === chosen ? ' selected="selected"' : ''}>${word.text}</option>`,
                  ]
                : [],
        );

        return `<span class="control group${getGroup(gap.word)}"><label class="accesshide" for="${name}">Blank ${gap.place}</label><select id="${name}" class="select custom-select place${gap.place} ${markClass(view, fraction)}" name="${name}"${view.isReadOnly ? ' disabled="disabled"' : ''}><option value="">&nbsp;</option>${options.join('')}</select>${markIcon(view, fraction)}</span>`;
    });

    return `<div class="qtext">${text}</div>`;
});
