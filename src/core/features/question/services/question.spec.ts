/*
 * Checks how questions are read, how field names are split, how answers are compared and stored,
 * and how states are looked up. All tests use the one account signed in at the start. The storage
 * test alone writes rows to the device, and its steps build on each other: save, save again, read,
 * remove.
 */
import { getQuestionFieldName } from '@core/site-protocol/question';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreQuestionModule } from '../question.feature';
import { CoreQuestion } from './question';
import type { AttemptQuestion } from './types';

const COMPONENT = 'zqaModQuiz';
const ATTEMPT = 7;

const { signIn } = useAccounts([CoreQuestionModule]);

beforeAll(async () => {
    await signIn();
});

describe('Questions', () => {
    it.each([
        ['a number that only programs read', { number: 3 }, { questionnumber: '3' }],
        ['a number for people', { number: 3, questionnumber: '2b' }, { questionnumber: '2b' }],
        ['settings', { settings: '{"unitsleft":"1"}' }, { parsedSettings: { unitsleft: '1' } }],
        ['broken settings', { settings: '{' }, { parsedSettings: null }],
    ])('are read with %s', (_, sent, read) => {
        // Only the listed fields are compared, so a case gives no more than the input it is about,
        // hence the cast.
        expect(CoreQuestion.parseQuestions([sent as AttemptQuestion])[0]).toMatchObject(read);
    });

    it('know their fields by the prefix, which ends before the first underscore of the name', () => {
        // The last part has underscores of its own. Cut at its front, it comes back whole as
        // `sub_1_answer`; cut at the last underscore, only `answer` would be left.
        const name = getQuestionFieldName(12, 34, 'sub_1_answer');

        expect([CoreQuestion.getQuestionSlotFromName(name), CoreQuestion.removeQuestionPrefix(name)]).toEqual([
            34,
            'sub_1_answer',
        ]);
    });

    it.each([
        [{ answer: 1 }, { answer: '1' }, true],
        [{}, { answer: '' }, true],
        [{ answer: 'a' }, { answer: 'A' }, false],
        [{ answer: 'a', ':sequencecheck': '1' }, { answer: 'a', '-certainty': '2' }, true],
        // A ticked box, as the form and as the device has it.
        [{ choice0: true, choice1: '0' }, { choice0: '1', choice1: false }, true],
        [{ choice0: true }, { choice0: '0' }, false],
    ])('compare the answers %o and %o', (previous, next, isSame) => {
        // A missing answer equals an empty one, case matters, and names that start with `:` or `-`
        // don't count, so an added certainty still leaves the answers the same.
        expect(CoreQuestion.compareAllAnswers(previous, next)).toBe(isSame);
    });

    it('keep the newest answers of each question on the device until they are removed', async () => {
        const save = (answers: Record<string, string | boolean>): Promise<void> =>
            CoreQuestion.saveAnswers(COMPONENT, 2, ATTEMPT, 5, answers);
        const read = async (slot: number, filter = false): Promise<Record<string, string>> =>
            CoreQuestion.convertAnswersArrayToObject(
                await CoreQuestion.getQuestionAnswers(COMPONENT, ATTEMPT, slot, filter),
                true,
            );

        await save({ 'q9:1_answer': 'a', 'q9:1_:sequencecheck': '1', 'q9:2_choice0': false, 'q9:2_choice1': true });
        // Holds one name only: its row is replaced, while `:sequencecheck` from the first call has
        // to stay.
        await save({ 'q9:1_answer': 'b' });

        expect(await read(1)).toEqual({ answer: 'b', ':sequencecheck': '1' });
        expect(await read(1, true)).toEqual({ answer: 'b' });
        // The booleans of the first call come back as the strings `0` and `1`.
        expect(await read(2)).toEqual({ choice0: '0', choice1: '1' });

        await CoreQuestion.removeQuestionAnswers(COMPONENT, ATTEMPT, 1);

        expect((await CoreQuestion.getAttemptAnswers(COMPONENT, ATTEMPT)).map(({ name }) => name)).toEqual([
            'q9:2_choice0',
            'q9:2_choice1',
        ]);
    });

    it('have a state for every name that a site may send', () => {
        expect(CoreQuestion.getState('gradedright').status).toBe('correct');
        // Plain objects inherit this name, so a look-up that didn't ask for own keys would find a
        // function instead of falling back.
        expect(CoreQuestion.getState('constructor')).toMatchObject({
            name: 'constructor',
            status: 'cannotdeterminestatus',
        });
    });
});
