import { CHOICE, type QuestionBase, type QuestionType, type Response } from '../question';
import { shuffle } from './multichoice';

/** A text with gaps, and words for them. */
export interface Gaps extends QuestionBase {
    /** HTML. "[[2]]" is a gap into which the second word belongs. */
    text: string;
    words: Word[];
}

export interface Word {
    text: string;
    /** Words fit only into gaps of their group; 1 unless given. */
    group?: number;
    /** Can be used again and again. */
    isInfinite?: boolean;
    /** Its number in the text, once the words are mixed. */
    number?: number;
}

const GAP = /\[\[(\d+)\]\]/g;

export interface Gap {
    /** Counts from 1. Its field is "p" and this number. */
    place: number;
    /** The word that belongs here. */
    word: Word;
}

export const getGaps = ({ text, words }: Gaps): Gap[] =>
    [...text.matchAll(GAP)].map(([, number], index) => ({
        place: index + 1,
        word: words.find((word, position) => (word.number ?? position + 1) === Number(number))!,
    }));

export const getGroup = ({ group = 1 }: Word): number => group;

/** Writes something into every gap. */
export function fillGaps(question: Gaps, text: string, write: (gap: Gap) => string): string {
    const gaps = getGaps(question);
    let index = 0;

    return text.replace(GAP, () => write(gaps[index++]));
}

/** What types with gaps have in common. An answer is the place of the word in the list, from 1. */
export const defineGaps = <Q extends Gaps>(render: QuestionType<Q>['render']): QuestionType<Q> => ({
    begin: (question, random) => ({
        ...question,
        words: shuffle(
            question.words.map((word, index) => ({ ...word, number: index + 1 })),
            random,
        ),
    }),
    fields: question => Object.fromEntries(getGaps(question).map(({ place }) => [`p${place}`, CHOICE])),
    render,
    isComplete: (question, response) => getGaps(question).every(({ place }) => isFilled(response, place)),
    isGradable: (question, response) => getGaps(question).some(({ place }) => isFilled(response, place)),
    grade(question, response) {
        const gaps = getGaps(question);

        return gaps.filter(gap => isRightWord(question, gap, response)).length / gaps.length;
    },
    rightAnswer: question =>
        `The correct answer is: ${fillGaps(question, question.text, ({ word }) => `[${word.text}]`)}`,
});

const isFilled = (response: Response, place: number): boolean => Number(response[`p${place}`] || 0) > 0;

export const isRightWord = ({ words }: Gaps, { place, word }: Gap, response: Response): boolean =>
    words[Number(response[`p${place}`]) - 1]?.text === word.text;
