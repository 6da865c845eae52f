import {
    getQuestionFieldName,
    QUESTION_FIELDS,
    QUESTION_OUT_OF_SEQUENCE,
} from '../../../src/core/site-protocol/question';
import { now } from '../clock';
import { invalidParameter, refusal } from '../errors';
import { BEHAVIOURS } from './behaviours';
import { type BehaviourName, CHOICE, type Response, TICK } from './question';
import { getLastStep, getType, waitsForPrevious, isFinished, type Outcome, type Slot } from './slot';
import type { Question } from './types';

/** Puts questions into an attempt. The same seed mixes them the same way. */
export function beginQuestions(pages: Question[][], preferred: BehaviourName, seed: number): Slot[] {
    const random = createRandom(seed);

    return pages
        .flatMap((questions, page) => questions.map(question => ({ question, page })))
        .map(({ question, page }, index) => {
            const type = getType({ question });

            return {
                slot: index + 1,
                page,
                question: type.begin?.(question, random) ?? question,
                behaviour: type.behaviour ?? preferred,
                steps: [{ time: now(), response: {}, state: 'todo', fraction: null }],
            };
        });
}

/** Numbers from 0 to 1 that are the same each time. */
function createRandom(seed: number): () => number {
    let state = seed * 7919 + 1;

    return () => {
        state = (state * 48271) % 2147483647;

        return state / 2147483647;
    };
}

export const getPrefix = (usage: number, { slot }: Slot): string => getQuestionFieldName(usage, slot, '');

/** How often the question has changed. An answer that was written to another state of it is refused. */
export const getSequenceCheck = ({ steps }: Slot): number => steps.length;

/** What was sent for one question, taken apart. */
export interface SentAnswer {
    slot: Slot;
    response: Response;
    extra: Response;
}

/**
 * Finds out which fields belong to which question. Questions come whole: a field that is missing is empty.
 * Fields that no question has are refused, and so are answers to an older state of a question.
 */
export function readAnswers(usage: number, slots: Slot[], data: { name: string; value: string }[]): SentAnswer[] {
    const left = new Map(data.map(({ name, value }) => [name, value]));
    const answers = slots.flatMap((slot): SentAnswer[] => {
        const prefix = getPrefix(usage, slot);
        const own: Response = {};

        for (const [name, value] of left) {
            if (name.startsWith(prefix)) {
                own[name.slice(prefix.length)] = value;
                left.delete(name);
            }
        }

        return Object.keys(own).length ? [readAnswer(slot, own)] : [];
    });
    const blocked = answers.find(
        ({ slot, response }) => waitsForPrevious(slots, slot) && Object.values(response).some(Boolean),
    );

    if (blocked) {
        throw invalidParameter(`data => Question ${blocked.slot.slot} can't be answered before the one in front of it`);
    }

    if (left.size) {
        throw invalidParameter(`data => No question of the attempt has the fields ${[...left.keys()].join(', ')}`);
    }

    return answers;
}

function readAnswer(slot: Slot, { [QUESTION_FIELDS.SEQUENCE_CHECK]: check, ...fields }: Response): SentAnswer {
    if (check === undefined) {
        throw invalidParameter(`data => The sequence check of question ${slot.slot} is missing`);
    }
    if (Number(check) !== getSequenceCheck(slot)) {
        throw refusal(
            QUESTION_OUT_OF_SEQUENCE,
            'You have entered data outside the normal sequence. This can occur if you use your browser’s Back or ' +
                'Forward buttons; please don’t use these during the test. It can also happen if you click on something ' +
                'while a page is loading. Click Continue to resume.',
        );
    }

    const own = getType(slot).fields(slot.question);
    const extra = BEHAVIOURS[slot.behaviour].fields;

    return { slot, response: pick(fields, own, slot), extra: pick(fields, extra, slot, own) };
}

function pick(sent: Response, fields: Record<string, RegExp>, { slot }: Slot, others?: typeof fields): Response {
    const picked: Response = {};

    for (const [name, value] of Object.entries(sent)) {
        const pattern = fields[name];

        if (others && !pattern && !(name in others)) {
            throw invalidParameter(`data => Question ${slot} has no field "${name}"`);
        }
        if (pattern && value !== '' && !new RegExp(`^(?:${pattern.source})$`, pattern.flags).test(value)) {
            throw invalidParameter(`data => "${value}" is no value of the field "${name}" of question ${slot}`);
        }
        if (pattern) {
            picked[name] = clean(value, pattern);
        }
    }

    return picked;
}

/** What says the same in other words: boxes come as words too, and nothing chosen is nothing. */
function clean(value: string, pattern: RegExp): string {
    const isNothing =
        (pattern === TICK && (value === '0' || value === 'false')) || (pattern === CHOICE && Number(value) === 0);

    return isNothing ? '' : pattern === TICK ? '1' : value;
}

/** Takes an answer or a button for good. */
export function processAnswer({ slot, response, extra }: SentAnswer): void {
    delete slot.draft;
    addStep(slot, BEHAVIOURS[slot.behaviour].process(slot, response, extra));
}

/** The button has a name of the quiz's own, without the question's prefix. */
export const getRedoName = ({ slot }: Slot): string => `redoslot${slot}`;

/** Another question like this one, for those who want to practise. */
export function redoQuestion(slot: Slot, original: Question): void {
    slot.question = getType(slot).begin?.(original, Math.random) ?? original;
    addStep(slot, { response: {}, state: 'todo', fraction: null });
}

/** Keeps an answer in passing: the question stays as it is, and the answer stands in it when the page is opened again. */
export function keepDraft({ slot, response, extra }: SentAnswer): void {
    if (!isFinished(slot)) {
        slot.draft = { ...response, ...extra };
    }
}

/** Ends all questions. What was only kept in passing counts. */
export function finishQuestions(slots: Slot[]): void {
    for (const slot of slots) {
        if (slot.draft) {
            const own = getType(slot).fields(slot.question);
            const entries = Object.entries(slot.draft);
            processAnswer({
                slot,
                response: Object.fromEntries(entries.filter(([name]) => name in own)),
                extra: Object.fromEntries(entries.filter(([name]) => !(name in own))),
            });
        }
        if (!isFinished(slot)) {
            addStep(slot, BEHAVIOURS[slot.behaviour].finish(slot));
        }
    }
}

/** A teacher's mark for an answer, with a comment. */
export function gradeByHand(slot: Slot, fraction: number, comment: string): void {
    const { response } = getLastStep(slot);
    addStep(slot, {
        response,
        fraction,
        comment,
        state: fraction >= 0.999 ? 'mangrright' : fraction > 0 ? 'mangrpartial' : 'mangrwrong',
    });
}

function addStep(slot: Slot, outcome: Outcome | undefined): void {
    if (outcome) {
        slot.steps.push({ ...outcome, time: now() });
    }
}
