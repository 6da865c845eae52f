/*
 * Runs findProblems on small made-up languages, one test for each row, against three English texts
 * held in memory.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { findProblems } from './translations';

const ENGLISH = new Map([
    ['core.greeting', { text: 'Hello, <b>{{name}}</b>!' }],
    ['core.files', { text: '{{$a}} files' }],
    ['core.files_one', { text: '{{$a}} file' }],
]);
const GREETING = { 'core.greeting': '<b>{{name}}</b>, hello' };

// The last column is a piece of the expected message, or empty where there must be no problem.
// Polish lacks "core.files_one" and "core.files_many" here too, but the test looks only for
// "core.files_few". Japanese has a single form, so needs neither.
for (const [what, code, texts, problem] of [
    ['All texts with their parts in another order', 'de', { 'core.files': '{{$a}}', 'core.files_one': 'Eine' }, ''],
    ['A form of numbers that the language has and English lacks', 'pl', { 'core.files': '{{$a}}' }, 'core.files_few'],
    ['A lost parameter', 'ja', { 'core.files': 'x' }, 'other parameters'],
    ['A text that is gone from English', 'ja', { 'core.files': '{{$a}}', 'core.old': 'x' }, 'left over'],
    ['A relative that says little else', 'de-du', {}, ''],
] as const) {
    test(`${what} ${problem ? 'is told' : 'are fine'}`, () => {
        const problems = findProblems(code, { ...GREETING, ...texts }, ENGLISH).join('\n');

        assert.ok(problem ? problems.includes(problem) : !problems, problems);
    });
}
