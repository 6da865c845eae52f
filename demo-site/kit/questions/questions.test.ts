/*
 * Plays attempts at a single question and compares the state and mark they reach with what the
 * tables expect. The helper starts the attempt, sends fields as a page would post them, and reads
 * the outcome from the slot's last step. One table pairs questions with an answer and runs under
 * deferred feedback; the other gives each behaviour a row of steps, where a step builds on what
 * the earlier ones left. Single tests cover mixed words, the sequence check and refused fields.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { QUESTION_FIELDS } from '../../../src/core/site-protocol/question';
import type { BehaviourName, Response } from './question';
import { getLastStep, getMark } from './slot';
import type { Question } from './types';
import { beginQuestions, finishQuestions, getPrefix, getSequenceCheck, processAnswer, readAnswers } from './usage';

/**
 * Goes into the names of the sent fields and into the call that reads them back; the two have to
 * agree.
 */
const USAGE = 7;
const RIGHT = { fraction: 1 };

/** One question of an attempt. It answers with its state and mark. */
function begin(question: Question, behaviour: BehaviourName = 'deferredfeedback') {
    // What follows changes these slots in place, so reading the first one again after a step gives
    // its new state.
    const slots = beginQuestions([[question]], behaviour, 1);
    const read = (): [string, number | null] => {
        // Rounded to two decimals, so that computed fractions can be compared exactly. Null stays
        // apart from 0: no mark yet isn't a mark of nothing.
        const mark = getMark(slots[0]);

        return [getLastStep(slots[0]).state, mark === null ? null : Number(mark.toFixed(2))];
    };

    return {
        slots,
        send(fields: Response) {
            // The check is read anew for each call, so answers can follow one another. The given
            // fields come last and win, which lets a test send a check of its own.
            const own = { [QUESTION_FIELDS.SEQUENCE_CHECK]: String(getSequenceCheck(slots[0])), ...fields };
            const data = Object.entries(own).map(([name, value]) => ({
                name: getPrefix(USAGE, slots[0]) + name,
                value,
            }));
            readAnswers(USAGE, slots, data).forEach(processAnswer);

            return read();
        },
        finish() {
            finishQuestions(slots);

            return read();
        },
    };
}

const text = '';
/**
 * Has no type, so that lists and dragged words can both be tried with it. The right word for a gap
 * is the one with its number: salt for [[1]], pepper for [[2]].
 */
const gaps = { text: '[[1]] and [[2]]', words: [{ text: 'salt' }, { text: 'pepper' }] };

/** What each answer comes to. Options and words may be mixed, so those of these questions stand still or are found by name. */
const ANSWERS: [name: string, question: Question, answer: Response, state: string, mark: number | null][] = [
    ...(
        [
            ['a right answer in capitals', 'PEAT', 'gradedright', 1],
            ['a half right one', 'turf', 'gradedpartial', 0.5],
            ['words around the right one', 'it is peat, I think', 'gradedwrong', 0],
            ['nothing', '', 'gaveup', null],
        ] as const
    ).map(([name, answer, state, mark]): (typeof ANSWERS)[number] => [
        name,
        { type: 'shortanswer', text, answers: [{ text: 'peat' }, { text: 'turf', fraction: 0.5 }] },
        { answer },
        state,
        mark,
    ]),
    ['a number with a comma', { type: 'numerical', text, answer: 1.5 }, { answer: '1,5' }, 'gradedright', 1],
    [
        'a number in another unit',
        { type: 'numerical', text, answer: 2, units: [{ name: 'km' }, { name: 'm', factor: 0.001 }] },
        { answer: '2000 m' },
        'gradedright',
        1,
    ],
    [
        'a calculated number',
        { type: 'calculated', text: '{a}', sets: [{ a: 3 }], formula: ({ a }) => a * 2 },
        { answer: '6' },
        'gradedright',
        1,
    ],
    [
        'ticks, one of them wrong',
        {
            ...{ type: 'multichoice', multiple: true, keepOrder: true, text },
            options: [
                { text: 'a', fraction: 0.5 },
                { text: 'b', fraction: 0.5 },
                { text: 'c', fraction: -0.25 },
            ],
        },
        { choice0: 'true', choice1: '1', choice2: '1' },
        'gradedpartial',
        0.75,
    ],
    ['false, which isn’t nothing', { type: 'truefalse', text, isTrue: false }, { answer: '0' }, 'gradedright', 1],
    [
        'one row of two',
        {
            type: 'match',
            text,
            pairs: [
                { text: 'x', answer: 'same' },
                { text: 'y', answer: 'same' },
            ],
        },
        { sub0: '1', sub1: '0' },
        'gradedpartial',
        0.5,
    ],
    ['untouched lists', { type: 'gapselect', ...gaps }, { p1: '', p2: '0' }, 'gaveup', null],
    [
        'embedded answers, one of them missing',
        {
            ...{ type: 'multianswer', text: '{#1} {#2}' },
            parts: [
                { kind: 'words', answers: [{ text: 'yes' }] },
                { kind: 'list', options: [{ text: 'no', ...RIGHT }] },
            ],
        },
        { sub2_answer: '0' },
        'gradedpartial',
        0.5,
    ],
    [
        'a marker in its zone, and one too many',
        {
            ...{
                type: 'ddmarker',
                text,
                background: { filename: '', alt: '' },
                markers: [{ text: 'here', copies: 2 }],
            },
            zones: [
                {
                    choice: 1,
                    shape: 'polygon',
                    points: [
                        [0, 0],
                        [10, 0],
                        [10, 10],
                        [0, 10],
                    ],
                },
            ],
        },
        { c1: '5,5;50,50' },
        'gradedpartial',
        0.5,
    ],
    ['an essay', { type: 'essay', text }, { answer: '<p>Words</p>' }, 'needsgrading', null],
];

// Each entry gets a fresh attempt, so no answer meets the steps of another. The state is compared
// after finishing, because deferred feedback grades nothing earlier.
for (const [name, question, answer, state, mark] of ANSWERS) {
    test(`${question.type}: ${name}`, () => {
        const attempt = begin(question);
        attempt.send(answer);

        assert.deepEqual(attempt.finish(), [state, mark]);
    });
}

// The attempt's own order of words decides which number is right, so the numbers are looked up in
// the slot's question and not in the one that was written.
test('words that were mixed are still the right ones', () => {
    const { slots, send, finish } = begin({ type: 'ddwtos', ...gaps });
    const { words } = slots[0].question as typeof gaps;
    // Choices count from 1, as 0 is nothing chosen: a word at index 0 is sent as "1". A word that
    // isn't found would become "0" and fail the test.
    const find = (word: string): string => String(words.findIndex(item => item.text === word) + 1);
    send({ p1: find('salt'), p2: find('pepper') });

    assert.deepEqual(finish(), ['gradedright', 1]);
});

/**
 * The hint allows a second try, and a wrong try costs 0.25, so a right second try in the
 * interactive row is worth 1 - 0.25 = 0.75. In the adaptive row the same wrong answer is checked
 * twice but costs only once, which gives 0.75 too.
 */
const question: Question = { type: 'shortanswer', text, answers: [{ text: 'yes' }], hints: ['Think!'], penalty: 0.25 };
const CHECK = { '-submit': 'Check' };

/** What is sent, one after the other, and what it comes to. */
const ROADS: Record<BehaviourName, [sent: Response | 'finish', state: string, mark: number | null][]> = {
    deferredfeedback: [
        [{ answer: 'no' }, 'complete', null],
        [{ answer: 'yes' }, 'complete', null],
        ['finish', 'gradedright', 1],
    ],
    deferredcbm: [
        [{ answer: 'yes', '-certainty': '3' }, 'complete', null],
        ['finish', 'gradedright', 3],
    ],
    deferredsource: [
        [{ answer: 'yes', '-source': 'A book' }, 'complete', null],
        ['finish', 'gradedright', 1],
    ],
    immediatefeedback: [
        [{ answer: '', ...CHECK }, 'invalid', null],
        [{ answer: 'no', ...CHECK }, 'gradedwrong', 0],
        [{ answer: 'yes', ...CHECK }, 'gradedwrong', 0],
        ['finish', 'gradedwrong', 0],
    ],
    immediatecbm: [[{ answer: 'no', '-certainty': '2', ...CHECK }, 'gradedwrong', -2]],
    adaptive: [
        [{ answer: 'no', ...CHECK }, 'todo', 0],
        [{ answer: 'no', ...CHECK }, 'todo', 0],
        [{ answer: 'yes' }, 'complete', 0],
        ['finish', 'gradedright', 0.75],
    ],
    adaptivenopenalty: [
        [{ answer: 'no', ...CHECK }, 'todo', 0],
        [{ answer: 'yes', ...CHECK }, 'complete', 1],
        ['finish', 'gradedright', 1],
    ],
    interactive: [
        [{ answer: 'no', ...CHECK }, 'todo', null],
        [{ answer: 'yes', ...CHECK }, 'todo', null],
        [{ '-tryagain': 'Try again' }, 'todo', null],
        [{ answer: 'yes', ...CHECK }, 'gradedright', 0.75],
    ],
    interactivecountback: [
        [{ answer: 'no', ...CHECK }, 'todo', null],
        ['finish', 'gradedwrong', 0],
    ],
    manualgraded: [
        [{ answer: 'yes' }, 'complete', null],
        ['finish', 'needsgrading', null],
    ],
    informationitem: [],
};

// The record's type demands a row for each behaviour; an empty one only shows that an attempt can
// begin. The order within a row matters: in the interactive one, a right answer changes nothing
// until the learner has asked to try again.
for (const [behaviour, steps] of Object.entries(ROADS)) {
    test(`the behaviour ${behaviour}`, () => {
        const attempt = begin(question, behaviour as BehaviourName);

        for (const [sent, state, mark] of steps) {
            assert.deepEqual(sent === 'finish' ? attempt.finish() : attempt.send(sent), [state, mark]);
        }
    });
}

test('what changes nothing leaves the sequence check alone', () => {
    const { slots, send } = begin({
        type: 'multichoice',
        multiple: true,
        text,
        options: [{ text: 'a' }, { text: 'b' }],
    });
    // Unticked boxes say the same as an untouched question, whether written "false" or "0", so no
    // step is added and the check stays at 1.
    send({ choice0: 'false', choice1: '0' });
    assert.equal(getSequenceCheck(slots[0]), 1);

    // The first of these adds a step; the second repeats it and adds none, which makes 2 and not
    // 3.
    send({ choice0: '1', choice1: '0' });
    send({ choice0: '1', choice1: '0' });
    assert.equal(getSequenceCheck(slots[0]), 2);
});

test('fields that the question doesn’t have are refused', () => {
    const { send } = begin(question);

    // A short answer has no such field. Only the error's code is compared, whatever else the error
    // holds.
    assert.throws(() => send({ attachments_offline: '{}' }), { errorcode: 'invalidparameter' });
    assert.throws(() => send({ answer: 'yes', ':sequencecheck': '9' }), {
        errorcode: 'submissionoutofsequencefriendlymessage',
    });
});
