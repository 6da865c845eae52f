/*
 * Judges the form that a learner sends from a lesson page. The kind of page picks the judge, which
 * looks for the teacher's answer that fits and returns a verdict, or undefined when nothing usable
 * was given. Choices and typed texts then go by points or by where the answer leads, pairs by
 * comparison, and essays wait for their points. Nothing is stored here: a verdict holds the HTML
 * to show and, apart from it, the record to keep, whose form depends on the kind.
 */
import {
    LESSON_CLUSTERJUMP,
    LESSON_EOL,
    LESSON_NEXTPAGE,
    LESSON_OTHER_ANSWERS,
    LESSON_RANDOMPAGE,
    LESSON_UNSEENBRANCHPAGE,
} from '../../../src/core/site-protocol/lesson';
import type { Lesson, LessonAnswer, LessonPage } from '../../content/activities/lesson';
import { escapeHtml } from '../html';
import { getAnswerId } from './pages';

/**
 * The keys are the names of the form's inputs, such as answerid or answer[text].
 */
export type Fields = Record<string, string>;

/** What the site thinks of an answer. */
export interface Verdict {
    isCorrect: boolean;
    /** The answer of the teacher that fits, and what is said then. */
    answer?: LessonAnswer;
    response?: string;
    /** HTML */
    given: string;
    /** As it is stored. */
    record: string;
}

/** How each kind of question is judged. Nothing comes of a form without an answer. */
const JUDGES: Partial<
    Record<LessonPage['kind'], (lesson: Lesson, page: LessonPage, fields: Fields) => Verdict | undefined>
> = {
    truefalse: judgeChoice,
    // The page's option means several boxes instead of one choice here, while for a short answer
    // it makes the teacher's text an expression.
    multichoice: (lesson, page, fields) => (page.option ? judgeChoices : judgeChoice)(lesson, page, fields),
    // Trimmed for the match and for the record alike, so spaces around it do not count and a blank
    // text is no answer.
    shortanswer: (lesson, page, { answer = '' }) =>
        judgeTyped(lesson, page, answer.trim(), text => isMeant(text, answer.trim(), !!page.option)),
    numerical: (lesson, page, { answer = '' }) =>
        /^\s*[+-]?(\d+\.?\d*|\.\d+)\s*$/.test(answer)
            ? judgeTyped(lesson, page, String(parseFloat(answer)), text => {
                  // A range such as 0.7:0.8 includes both of its ends. A single number is its own
                  // first and last bound, so it has to be met exactly.
                  const bounds = text.split(':').map(Number);

                  return parseFloat(answer) >= bounds[0] && parseFloat(answer) <= bounds[bounds.length - 1];
              })
            : undefined,
    matching: judgePairs,
    // Not correct until somebody grades it, whatever it says. The record is JSON because the
    // points are kept with the text: getPoints reads the score from it, and renderFields the
    // answer.
    essay: (_lesson, page, fields) => {
        const text = fields['answer[text]'] ?? '';

        return text.trim()
            ? {
                  isCorrect: false,
                  answer: page.answers?.[0],
                  given: text,
                  record: JSON.stringify({ sent: 0, graded: 0, score: 0, answer: text, response: '' }),
              }
            : undefined;
    },
};

/**
 * A kind without a judge gives undefined, just as an empty form does.
 */
export function judge(lesson: Lesson, page: LessonPage, fields: Fields): Verdict | undefined {
    return JUDGES[page.kind]?.(lesson, page, fields);
}

/** Whether an answer earns points, or else leads on. */
export function isRight({ custom, pages }: Lesson, page: LessonPage, { score = 0, to = 0 }: LessonAnswer): boolean {
    const onwards = [LESSON_NEXTPAGE, LESSON_EOL, LESSON_CLUSTERJUMP, LESSON_UNSEENBRANCHPAGE, LESSON_RANDOMPAGE];

    // Without custom points the jump decides. Jumps count pages from 1 and indexOf from 0: on the
    // third page, index 2, a jump to 4 is right, while 3 or 2 is wrong.
    return custom ? score > 0 : onwards.includes(to) || to > pages.indexOf(page) + 1;
}

/**
 * The form sends text, so ids are compared as strings. A missing or unknown id finds no answer and
 * gives no verdict.
 */
function judgeChoice(lesson: Lesson, page: LessonPage, { answerid }: Fields): Verdict | undefined {
    const answer = page.answers?.find(candidate => String(getAnswerId(lesson, page, candidate)) === answerid);

    return answer && { answer, isCorrect: isRight(lesson, page, answer), given: answer.text, record: answer.text };
}

function judgeChoices(lesson: Lesson, page: LessonPage, fields: Fields): Verdict | undefined {
    const answers = page.answers ?? [];
    // A box counts by the presence of its name, whatever its value.
    const chosen = answers.filter(answer => `answer[${getAnswerId(lesson, page, answer)}]` in fields);
    const wrong = answers.filter(answer => !isRight(lesson, page, answer));
    // Each answer has to be either chosen or wrong, never both or neither. If A is right and B
    // wrong, choosing A alone passes; with B chosen too, B is both and fails.
    const isCorrect = answers.every(answer => chosen.includes(answer) !== wrong.includes(answer));

    // The record joins the ids with commas, and renderFields splits them again to tick the boxes.
    return chosen.length
        ? {
              isCorrect,
              answer: isCorrect ? chosen[0] : wrong[0],
              given: chosen.map(({ text }) => text).join('<br>'),
              record: chosen.map(answer => getAnswerId(lesson, page, answer)).join(),
          }
        : undefined;
}

function judgeTyped(
    lesson: Lesson,
    page: LessonPage,
    typed: string,
    fits: (text: string) => boolean,
): Verdict | undefined {
    const answers = page.answers ?? [];
    // The first answer that fits wins, so the teacher's order matters. The entry for all other
    // answers steps in only when none fits, and can be correct only with custom points.
    const answer = answers.find(({ text }) => fits(text));
    const rest = answers.find(({ text }) => text.includes(LESSON_OTHER_ANSWERS));

    return typed
        ? {
              answer: answer ?? rest,
              isCorrect: answer ? isRight(lesson, page, answer) : !!lesson.custom && (rest?.score ?? 0) > 0,
              given: escapeHtml(typed),
              record: typed,
          }
        : undefined;
}

function isMeant(text: string, typed: string, isExpression: boolean): boolean {
    if (isExpression) {
        // The brackets keep the anchors around the whole expression: without them, in a|b each
        // anchor would hold for one side only. An ending /i is cut off and makes capitals count
        // for nothing.
        const pattern = text.endsWith('/i') ? new RegExp(`^(${text.slice(0, -2)})$`, 'i') : new RegExp(`^(${text})$`);

        return pattern.test(typed);
    }

    // An asterisk stands for any text, even none. For '*holt*' and 'a holt by' the parts are '',
    // 'holt' and '': found at 0, at 2, and at 9, the very end.
    const parts = text.toLowerCase().split('*');
    const words = typed.toLowerCase();
    let position = 0;

    return parts.every((part, index) => {
        const isLast = index === parts.length - 1;
        // The last part is sought from the end, as an earlier hit would not reach it: for 'a*b'
        // and 'abab' the b at 3 counts, not the one at 1. The position keeps parts from
        // overlapping, so 'ab*b' does not fit 'ab'.
        const found = isLast && index ? words.lastIndexOf(part) : words.indexOf(part, position);
        const isFound =
            found >= position && (index > 0 || found === 0) && (!isLast || found + part.length === words.length);
        position = found + part.length;

        return isFound;
    });
}

/** The first answer follows when all pairs match, the second one otherwise. */
function judgePairs(lesson: Lesson, page: LessonPage, fields: Fields): Verdict | undefined {
    // The first two entries are no pairs but replies, and both have to be there, since the text of
    // the chosen one is read unchecked.
    const [right, wrong, ...pairs] = page.answers ?? [];
    const chosen = pairs.map(pair => fields[`response[${getAnswerId(lesson, page, pair)}]`] ?? '');
    // Texts are compared, not ids, so two pairs with the same response can take each other's.
    const isCorrect = pairs.every(({ response }, index) => response === chosen[index]);
    const answer = isCorrect ? right : wrong;

    // One pair left open makes the whole form count as unanswered.
    return chosen.every(Boolean)
        ? {
              answer,
              isCorrect,
              response: answer.text,
              given: pairs.map(({ text }, index) => `${text} = ${escapeHtml(chosen[index])}`).join('<br>'),
              record: chosen.join(),
          }
        : undefined;
}
