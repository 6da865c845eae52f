/*
 * Compares the fields sent for a lesson page with the page's answers and tells which answer fits,
 * whether it is right and which jump it has. The page type selects the judge, and each judge
 * builds its result on a shared blank one, mostly adding the id, response and jump of the answer
 * that decides. Jumps are passed on unresolved: judgePage in tries.ts turns them into a page. No
 * state is kept between calls.
 */
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { decodeHTML, escapeHTML } from '@core/services/utils/text/escapes';
import {
    LESSON_OTHER_ANSWERS,
    LESSON_PAGE_ESSAY,
    LESSON_PAGE_MATCHING,
    LESSON_PAGE_MULTICHOICE,
    LESSON_PAGE_NUMERICAL,
    LESSON_PAGE_SHORTANSWER,
    LESSON_PAGE_TRUEFALSE,
} from '@core/site-protocol/lesson';
import { CoreTextFormat } from '@core/site-protocol/text-format';
import type { LessonPage, LessonPageAnswer, LessonPageFields, LessonPagesIndex, LessonRecord } from '../services/types';
import { jumptoIsCorrect } from './jumps';

/** What was answered, and what the teacher has planned for it. */
export interface CheckedAnswer {
    /** 0 when none of the page's answers fits. */
    answerid: number;
    noanswer: boolean;
    correctanswer: boolean;
    isessayquestion: boolean;
    response: string;

    /** A jump. 0 stays on the page. */
    newpageid: number;

    /** As people read it: markup, unless it is what somebody has typed. */
    studentanswer: string;
    isTyped: boolean;

    /** As it is recorded. */
    userresponse: unknown;
}

/** A page and what is needed to judge an answer to it. */
export interface JudgedPage {
    lesson: Pick<LessonRecord, 'custom'>;
    page: LessonPage;
    answers: readonly LessonPageAnswer[];
    pages: LessonPagesIndex;
}

/**
 * Spread into new results and also returned as it is for page types without a judge, so callers
 * must copy it instead of changing it.
 */
const NOTHING: CheckedAnswer = {
    answerid: 0,
    noanswer: false,
    correctanswer: false,
    isessayquestion: false,
    response: '',
    newpageid: 0,
    studentanswer: '',
    isTyped: false,
    userresponse: '',
};

/**
 * For a question, judgePage stays on the page when it sees this flag and doesn't count a try.
 */
const NO_ANSWER = { ...NOTHING, noanswer: true };

/** Judges what was answered to a question. */
export function checkAnswer(judged: JudgedPage, fields: LessonPageFields): CheckedAnswer {
    switch (judged.page.qtype) {
        case LESSON_PAGE_ESSAY:
            return checkAnswerEssay(judged, fields);
        case LESSON_PAGE_MATCHING:
            return checkAnswerMatching(judged, fields);
        case LESSON_PAGE_MULTICHOICE:
            return checkAnswerMultichoice(judged, fields);
        case LESSON_PAGE_NUMERICAL:
            return checkAnswerNumerical(judged, fields);
        case LESSON_PAGE_SHORTANSWER:
            return checkAnswerShort(judged, fields);
        case LESSON_PAGE_TRUEFALSE:
            return checkChoice(judged, fields);
        default:
            return NOTHING;
    }
}

export function isAnswerCorrect(
    { lesson, page, pages }: JudgedPage,
    { score = 0, jumpto = 0 }: LessonPageAnswer,
): boolean {
    // With points, only the score decides, even if the answer jumps forward. Without them the
    // direction does: in the order 4, 5, 7, an answer on page 5 that jumps to 7 is right and one
    // that jumps to 4 is wrong.
    return lesson.custom ? score > 0 : jumptoIsCorrect(page.id, jumpto, pages);
}

/** The choices of a page that takes several, by the ids of its answers. */
export function getUserResponseMultichoice(fields: LessonPageFields): number[] | undefined {
    // The ids come either as an array or as separate fields such as "answer[12]", where the
    // field's presence is the choice and its value is ignored. A single value that isn't an array
    // gives undefined, which counts as no answer.
    if (fields.answer) {
        return Array.isArray(fields.answer) ? fields.answer.map(id => parseInt(String(id), 10)) : undefined;
    }

    return readIds(fields, 'answer').map(([id]) => id);
}

/** What was chosen for each pair, by the id of its answer. */
export function getUserResponseMatching(fields: LessonPageFields): Record<number, string> {
    return (fields.response || Object.fromEntries(readIds(fields, 'response'))) as Record<number, string>;
}

function checkAnswerEssay({ answers }: JudgedPage, fields: LessonPageFields): CheckedAnswer {
    // The first defined value wins, even an empty one. The whole answer field comes last because
    // it may be an object whose text has to be tried before.
    const text = [
        fields['answer_editor[text]'],
        (fields.answer_editor as { text?: string } | undefined)?.text,
        fields['answer[text]'],
        (fields.answer as { text?: string } | undefined)?.text,
        fields.answer,
    ].find(value => value !== undefined);
    const answer = answers.at(-1);

    if (!String(text ?? '').trim()) {
        return { ...NO_ANSWER, isessayquestion: true };
    }

    // An essay takes its jump from the page's last answer and isn't marked correct here. The
    // recorded score of 0 is what gradeAttempts counts until a teacher's score replaces it.
    return {
        ...NOTHING,
        isessayquestion: true,
        answerid: answer?.id ?? 0,
        newpageid: answer?.jumpto ?? 0,
        studentanswer: String(text),
        userresponse: {
            sent: 0,
            graded: 0,
            score: 0,
            answer: text,
            answerformat: CoreTextFormat.FORMAT_HTML,
            response: '',
            responseformat: CoreTextFormat.FORMAT_HTML,
        },
    };
}

/** The first two answers say what follows. Each further one is a pair. */
function checkAnswerMatching({ answers }: JudgedPage, fields: LessonPageFields): CheckedAnswer {
    const [right, wrong, ...rest] = answers;
    // Pairs with neither side filled in are dropped, as they would otherwise raise the number of
    // hits needed.
    const pairs = rest.filter(({ answer, response }) => answer || response);
    const chosen = Object.entries(getUserResponseMatching(fields))
        .map(([id, text]) => ({ id: Number(id), text: decodeHTML(String(text ?? '')) }))
        .sort((a, b) => a.id - b.id);

    // A single pair left open makes the whole answer count as not given.
    if (chosen.some(({ text }) => !text)) {
        return NO_ANSWER;
    }

    const matches = chosen.flatMap(({ id, text }) => {
        const pair = pairs.find(candidate => candidate.id === id);

        return pair ? [{ pair, text }] : [];
    });
    // Stored responses may contain entities, so both sides are compared decoded and trimmed. Each
    // pair has to be hit: 2 of 3 is wrong.
    const hits = matches.filter(
        ({ pair, text }) => pair.response && decodeHTML(pair.response).trim() === text.trim(),
    ).length;
    const correctanswer = hits === pairs.length;
    const outcome = correctanswer ? right : wrong;
    if (!outcome) {
        throw new CoreInternalError('The page has no answer for what follows.');
    }

    // The response is set after the spread on purpose: for these two answers the text to show is
    // in the answer, not in the response. Chosen texts were decoded above and must be escaped
    // again to go into markup.
    return {
        ...NOTHING,
        ...follow(outcome),
        correctanswer,
        response: outcome.answer ?? '',
        studentanswer: matches.map(({ pair, text }) => `<br />${pair.answer} = ${escapeHTML(text, true)}`).join(''),
        userresponse: chosen.map(({ text }) => text).join(','),
    };
}

function checkAnswerMultichoice(judged: JudgedPage, fields: LessonPageFields): CheckedAnswer {
    if (!judged.page.qoption) {
        return checkChoice(judged, fields);
    }

    const { answers } = judged;
    const chosen = getUserResponseMultichoice(fields);
    if (!chosen?.length) {
        return NO_ANSWER;
    }

    const correct = answers.filter(answer => isAnswerCorrect(judged, answer));
    // Equal length rules out extra choices. If 3 and 5 are correct, choosing 3 alone fails on the
    // length, and 3 with 4 fails on the missing 5.
    const isCorrect = chosen.length === correct.length && correct.every(({ id }) => chosen.includes(id));
    // A wrong choice follows the first answer that isn't correct, whether it was chosen or not. If
    // there is none, id and jump stay 0.
    const outcome = isCorrect ? correct[0] : answers.find(answer => !correct.includes(answer));

    return {
        ...NOTHING,
        ...(outcome && follow(outcome)),
        correctanswer: isCorrect,
        studentanswer: answers
            .filter(({ id }) => chosen.includes(id))
            .map(({ answer }) => answer ?? '')
            .join('<br />'),
        userresponse: chosen.join(','),
    };
}

/** One of several answers. */
function checkChoice(judged: JudgedPage, { answerid }: LessonPageFields): CheckedAnswer {
    if (!answerid) {
        return NO_ANSWER;
    }

    const answer = judged.answers.find(({ id }) => id === Number(answerid));
    const text = answer?.answer ?? '';

    // An id that the page doesn't have is kept in the result as a wrong answer with jump 0, not
    // treated as unanswered.
    return answer
        ? {
              ...NOTHING,
              ...follow(answer),
              correctanswer: isAnswerCorrect(judged, answer),
              studentanswer: text,
              userresponse: text,
          }
        : { ...NOTHING, answerid: Number(answerid) };
}

/** The number has a decimal point, whatever the user's language. */
function checkAnswerNumerical(judged: JudgedPage, fields: LessonPageFields): CheckedAnswer {
    const text = String(fields.answer ?? '').trim();
    const number = Number(text);

    // The empty text needs its own test because Number('') is 0. The number is recorded in its
    // normal form, so "1.50" becomes "1.5".
    return !text || !Number.isFinite(number)
        ? NO_ANSWER
        : checkTyped(judged, String(number), ({ answer }) => isInRange(answer ?? '', number));
}

function checkAnswerShort(judged: JudgedPage, fields: LessonPageFields): CheckedAnswer {
    const text = String(fields.answer ?? '').trim();

    return text
        ? checkTyped(judged, text, ({ answer }) => fits(decodeHTML(answer ?? ''), text, !!judged.page.qoption))
        : NO_ANSWER;
}

function checkTyped(judged: JudgedPage, text: string, isMeant: (answer: LessonPageAnswer) => boolean): CheckedAnswer {
    const { answers, lesson } = judged;
    const typed = { ...NOTHING, studentanswer: text, userresponse: text, isTyped: true };
    // The first fit wins, so order matters: with "1:10" before "5", typing 5 follows the range.
    const answer = answers.find(isMeant);
    const other = answers.at(-1);

    if (answer) {
        return { ...typed, ...follow(answer), correctanswer: isAnswerCorrect(judged, answer) };
    }

    // The last answer can be a catch-all for what fits nowhere else. It is right only in lessons
    // with points and with a score above 0; its jump isn't considered.
    return other?.answer?.includes(LESSON_OTHER_ANSWERS)
        ? { ...typed, ...follow(other), correctanswer: !!lesson.custom && (other.score ?? 0) > 0 }
        : typed;
}

/** "1:2" is a range. */
function isInRange(range: string, number: number): boolean {
    // A single number is a range from itself to itself. Text that isn't a number gives NaN, which
    // fails both comparisons.
    const [from, to = from] = range.split(':').map(parseFloat);

    return from <= number && number <= to;
}

/** An asterisk stands for any text. Of regular expressions, "/i" at the end means that the case doesn't matter. */
function fits(answer: string, text: string, isExpression: boolean): boolean {
    // Both groups can cope with any text, so this always matches. "colou?r/i" is split into
    // "colou?r" and "/i".
    const [, expression, ignoresCase] = /^(.*?)(\/i)?$/s.exec(answer.trim())!;
    // Everything but the asterisk is escaped: "3.5*" accepts "3.5 kg" but not "3x5".
    const wildcards = answer
        .trim()
        .split('*')
        .map(part => part.replace(/[\\^$.+?()[\]{}|/]/g, '\\$&'))
        .join('.*');

    try {
        // The group makes both anchors apply to all alternatives; without it, "a|b" would accept
        // "ax". Wildcard answers ignore case in any event.
        return isExpression
            ? new RegExp(`^(?:${expression})$`, ignoresCase ? 'i' : '').test(text)
            : new RegExp(`^${wildcards}$`, 'is').test(text);
    } catch {
        // The teacher's expression has a mistake, or a form that only the site knows.
        return false;
    }
}

/**
 * A missing jump becomes 0.
 */
const follow = ({ id, response = '', jumpto = 0 }: LessonPageAnswer) => ({
    answerid: id,
    response,
    newpageid: jumpto,
});

/** Fields such as "answer[12]". */
function readIds(fields: LessonPageFields, name: string): [number, unknown][] {
    return Object.entries(fields).flatMap(([field, value]): [number, unknown][] => {
        // Only digits count as an id, so "answer[12]" is read and "answer[text]" is skipped. The
        // name goes into the expression unescaped and has to be a plain word.
        const [, id] = new RegExp(`^${name}\\[(\\d+)\\]$`).exec(field) ?? [];

        return id ? [[parseInt(id, 10), value]] : [];
    });
}
