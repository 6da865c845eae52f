/*
 * Lets items be dragged onto places of a picture. Each place has a field, "p1" for the first, that
 * holds the number of the item lying there, with 0 or an empty text for none. Drawing, grading and
 * the page's script all count places and items from 1, while the arrays count from 0.
 */
import { markClass } from '../marks';
import { CHOICE, type QuestionBase, type QuestionType, type Response } from '../question';
import { renderDraggingScript, renderItems, renderPlaceField } from './dragging';

/** Words or pictures to drag onto a picture. */
export interface DragOntoImage extends QuestionBase {
    type: 'ddimageortext';
    /** A file of the quiz's area "questiontext". */
    background: { filename: string; alt: string };
    /** HTML each. */
    items: { content: string; group?: number; copies?: number }[];
    /** In pixels of the picture, with the number of the item that belongs there, from 1. */
    places: { x: number; y: number; width: number; height: number; label: string; item: number }[];
}

const isRight = ({ places }: DragOntoImage, index: number, response: Response): boolean =>
    Number(response[`p${index + 1}`] || 0) === places[index].item;

export const ddimageortext: QuestionType<DragOntoImage> = {
    fields: ({ places }) => Object.fromEntries(places.map((_, index) => [`p${index + 1}`, CHOICE])),
    render(question, view) {
        const { background, items, places } = question;
        // Each field is marked by itself, so a partly right answer shows which places are wrong.
        const fields = places.map((_, index) =>
            renderPlaceField(view, `p${index + 1}`, markClass(view, Number(isRight(question, index, view.response)))),
        );

        return `<div class="qtext">${view.html(question.text)}</div>
${view.html(`<img class="dropbackground" src="@@PLUGINFILE@@/${background.filename}" alt="${background.alt}">`)}
${renderItems(items.map(({ content, group = 1, copies }, index) => ({ choice: index + 1, group, copies, content: view.html(content) })))}
${fields.join('')}`;
    },
    isComplete: ({ places }, response) => places.every((_, index) => Number(response[`p${index + 1}`] || 0) > 0),
    // One filled place is enough for a mark, while complete needs them all: of two places, "p1"
    // alone is incomplete but can still earn half.
    isGradable: ({ places }, response) => places.some((_, index) => Number(response[`p${index + 1}`] || 0) > 0),
    // Empty places count as wrong, so two right ones out of four give 0.5. There has to be at
    // least one place to divide by.
    grade: (question, response) =>
        question.places.filter((_, index) => isRight(question, index, response)).length / question.places.length,
    rightAnswer: ({ places, items }) =>
        `The correct answer is: ${places.map(({ label, item }) => `${label} → ${items[item - 1].content}`).join(', ')}`,
    // The item's number is taken out of what the page gets, since it is the right answer. Only its
    // group goes along, with the same default of 1 as the items have above.
    scripts: ({ places, items }, view) =>
        renderDraggingScript('ddimageortext', view, {
            places: places.map(({ item, ...place }, index) => ({
                ...place,
                place: index + 1,
                group: items[item - 1].group ?? 1,
            })),
        }),
};
