import assert from 'node:assert/strict';
import test from 'node:test';
import { useSite, type Answer, type TestSite } from '../../testing';

interface Question {
    slot: number;
    html: string;
    state: string;
    status: string;
    sequencecheck: number;
    mark?: string;
}

/** Pairs as they travel. */
const encode = (name: string, values: Record<string, string>): Record<string, string> =>
    Object.fromEntries(
        Object.entries(values).flatMap(([key, value], index) => [
            [`${name}[${index}][name]`, key],
            [`${name}[${index}][value]`, value],
        ]),
    );

/** Sits a quiz like the app: reads a page, fills in fields by their own names, sends the page. */
class Learner {
    attempt = { id: 0, uniqueid: 0, state: '' };

    constructor(
        protected call: TestSite['call'],
        protected quizId: number,
        protected preflight: Record<string, string> = {},
    ) {}

    async start(): Promise<Answer> {
        const answer = await this.call('mod_quiz_start_attempt', {
            quizid: this.quizId,
            ...encode('preflightdata', this.preflight),
        });
        this.attempt = (answer.attempt as unknown as typeof this.attempt) ?? this.attempt;

        return answer;
    }

    async read(page: number): Promise<Question[]> {
        const answer = await this.call('mod_quiz_get_attempt_data', {
            attemptid: this.attempt.id,
            page,
            ...encode('preflightdata', this.preflight),
        });
        assert.equal(answer.errorcode, undefined, answer.debuginfo);

        return answer.questions as unknown as Question[];
    }

    async send(
        questions: Question[],
        answers: Record<number, Record<string, string>>,
        { as = 'process', ...flags }: { as?: 'save' | 'process'; finishattempt?: 1; timeup?: 1 } = {},
    ): Promise<Answer> {
        const fields = questions.flatMap(({ slot, sequencecheck }) =>
            Object.entries({ ':sequencecheck': String(sequencecheck), ...answers[slot] }).map(([name, value]) => [
                `q${this.attempt.uniqueid}:${slot}_${name}`,
                value,
            ]),
        );

        return this.call(`mod_quiz_${as}_attempt`, {
            attemptid: this.attempt.id,
            ...encode('data', Object.fromEntries(fields) as Record<string, string>),
            ...encode('preflightdata', this.preflight),
            ...flags,
        });
    }

    async review(): Promise<Answer> {
        return this.call('mod_quiz_get_attempt_review', { attemptid: this.attempt.id });
    }
}

test('an attempt from the first page to the grade', async () => {
    const { call } = await useSite();
    const learner = new Learner(call, 1);
    await learner.start();

    const first = await learner.read(0);
    const gas = /value="(\d)"[^>]*>\s*<label[^>]*><span class="answernumber">..<\/span>Hydrogen/.exec(
        first[2].html.replace('. </span>', '.</span>'),
    );
    void gas;
    const sent = await learner.send(first, { 1: { '-seen': '1' }, 2: { answer: '0' }, 3: { answer: '0' } });
    assert.equal(sent.state, 'inprogress', sent.debuginfo);
    assert.deepEqual(
        (await learner.read(0)).map(({ state, sequencecheck }) => [state, sequencecheck]),
        [
            ['complete', 2],
            ['complete', 2],
            ['complete', 2],
        ],
    );

    const stale = await learner.send(first, { 2: { answer: '1' } });
    assert.equal(stale.errorcode, 'submissionoutofsequencefriendlymessage');

    const second = await learner.read(1);
    await learner.send(second, { 4: { answer: 'Peat' }, 5: { choice0: '1' } }, { as: 'save' });
    assert.equal((await learner.send([], {}, { finishattempt: 1 })).state, 'finished');
    const review = await learner.review();
    const questions = review.questions as unknown as Question[];
    assert.equal(questions[3].state, 'gradedright');
    assert.equal((await learner.send(second, {})).errorcode, 'attemptalreadyclosed');
});
