/*
 * Asks for the answer to each text, chosen from one list that all rows share. `begin` has to come
 * first, because it mixes the pairs and builds `choices`, and a response holds places in that
 * list, from 1. Fields are numbered by the rows with a text, so rendering, completeness and
 * grading all walk the same filtered rows.
 */
import { markClass, markIcon } from '../marks';
import { CHOICE, type QuestionBase, type QuestionType, type Response } from '../question';
import { shuffle } from './multichoice';

export interface Match extends QuestionBase {
    /** The random one takes its pairs from the short answers of the question bank; here they are given. */
    type: 'match' | 'randomsamatch';
    /** Those without a text are only there to be wrong. */
    pairs: { text?: string; answer: string }[];
    /** The answers in the order of this attempt. */
    choices?: string[];
}

const getRows = ({ pairs }: Match): Match['pairs'] => pairs.filter(({ text }) => text);

/**
 * Compares the answers themselves, so two rows with the same answer accept the same choice. "0"
 * and an empty choice look at place -1 and find nothing.
 */
const isRight = ({ choices = [] }: Match, { answer }: Match['pairs'][number], chosen = ''): boolean =>
    choices[Number(chosen) - 1] === answer;

export const match: QuestionType<Match> = {
    // An answer that several pairs share is offered once: Paris, Rome, Paris give two choices.
    // Pairs without a text add theirs too. Both mixes draw from the same `random`, so their order
    // affects the result.
    begin: (question, random) => ({
        ...question,
        pairs: shuffle(question.pairs, random),
        choices: shuffle([...new Set(question.pairs.map(({ answer }) => answer))], random),
    }),
    fields: question => Object.fromEntries(getRows(question).map((_, index) => [`sub${index}`, CHOICE])),
    render(question, view) {
        const rows = getRows(question).map((row, index) => {
            const name = `sub${index}`;
            // An empty field counts as "0" too, which selects the first option.
            const chosen = view.response[name] || '0';
            const fraction = Number(isRight(question, row, chosen));
            // "Choose..." takes the value 0 and moves the answers to 1 and up, hence the -1 in
            // `isRight`.
            const options = ['Choose...', ...(question.choices ?? [])].map(
                (choice, value) =>
                    `<option value="${value}"${String(value) === chosen ? ' selected="selected"' : ''}>${choice}</option>`,
            );

            return `<tr class="r${index % 2}"><td class="text">${view.html(row.text!)}</td>
<td class="control ${markClass(view, fraction)}"><label class="accesshide" for="menu${view.prefix}${name}">Answer ${index + 1}</label>
<select class="select custom-select" id="menu${view.prefix}${name}" name="${view.prefix}${name}"${view.isReadOnly ? ' disabled="disabled"' : ''}>${options.join('')}</select>${markIcon(view, fraction)}</td></tr>`;
        });

        return `<div class="qtext">${view.html(question.text)}</div>
<div class="ablock"><table class="answer"><tbody>${rows.join('\n')}</tbody></table></div>`;
    },
    isComplete: (question, response) => getRows(question).every((_, index) => isChosen(response, index)),
    isGradable: (question, response) => getRows(question).some((_, index) => isChosen(response, index)),
    grade(question, response) {
        const rows = getRows(question);

        // The index among the rows names the field here, so the order must be the one `render`
        // used.
        return rows.filter((row, index) => isRight(question, row, response[`sub${index}`])).length / rows.length;
    },
    rightAnswer: question =>
        `The correct answer is: ${getRows(question)
            .map(({ text, answer }) => `${text?.replace(/<[^>]*>/g, '')} → ${answer}`)
            .join(', ')}`,
};

const isChosen = (response: Response, index: number): boolean => Number(response[`sub${index}`] ?? 0) > 0;
