/*
 * Plays whole quiz attempts through the web service and checks the replies, and in places the
 * stored rows. A helper class starts an attempt, remembers its ids and sends answers with the
 * sequence checks of the pages it has read. Time never passes for real: the tests move an
 * attempt's start into the past instead. Each test sets up its site anew through useSite.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { QUESTION_OUT_OF_SEQUENCE } from '../../../src/core/site-protocol/question';
import { quizzes } from '../../content/activities/quiz';
import { useSite, type Answer, type TestSite } from '../../testing';
import { attempts } from './attempts';

const CHECK_YOURSELF = 1;
const EXAM = 12;
const SEQUENTIAL = 13;
const OFFLINE = 15;

/**
 * The part of a question in the replies that the tests look at.
 */
interface Question {
    slot: number;
    html: string;
    state: string;
    status: string;
    sequencecheck: number;
}

/** Pairs as they travel. */
const encode = (name: string, values: Record<string, string>): Record<string, string> =>
    Object.fromEntries(
        Object.entries(values).flatMap(([key, value], index) => [
            [`${name}[${index}][name]`, key],
            [`${name}[${index}][value]`, value],
        ]),
    );

/** Sits a quiz the way the app does. */
class Learner {
    /**
     * Both ids are 0 until start has succeeded, so start comes before the other methods.
     */
    id = 0;
    protected usage = 0;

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
        // A refused start brings no attempt. The ids then fall back to 0, and the caller can look
        // at the error in the answer.
        const { id = 0, uniqueid = 0 } = (answer.attempt ?? {}) as { id?: number; uniqueid?: number };
        Object.assign(this, { id, usage: uniqueid });

        return answer;
    }

    /**
     * The preflight data goes along each time, because a password is asked for again during the
     * attempt. Parameters come last and can replace what stands before them.
     */
    ask(name: string, parameters: Record<string, string | number> = {}): Promise<Answer> {
        return this.call(`mod_quiz_${name}`, {
            attemptid: this.id,
            ...encode('preflightdata', this.preflight),
            ...parameters,
        });
    }

    async read(page: number): Promise<Question[]> {
        const answer = await this.ask('get_attempt_data', { page });
        assert.equal(answer.errorcode, undefined, answer.debuginfo);

        return answer.questions as unknown as Question[];
    }

    /** Sends a page with some answers, each by the slot of its question. */
    send(questions: Question[], answers: Record<number, string>, as = 'process_attempt', more = {}): Promise<Answer> {
        // Each question sends its sequence check, but only those in the answers send an answer
        // field. For usage 301 and slot 2 the names are "q301:2_:sequencecheck" and
        // "q301:2_answer".
        const fields = questions.flatMap(({ slot, sequencecheck }) => [
            [`q${this.usage}:${slot}_:sequencecheck`, String(sequencecheck)],
            ...(slot in answers ? [[`q${this.usage}:${slot}_answer`, answers[slot]]] : []),
        ]);

        return this.ask(as, { ...encode('data', Object.fromEntries(fields) as Record<string, string>), ...more });
    }
}

test('an attempt from the first page to the gradebook', async () => {
    const { site, call } = await useSite();
    const learner = new Learner(call, CHECK_YOURSELF);
    await learner.start();

    // Kept for later: its sequence checks go stale as soon as an answer adds a step.
    const first = await learner.read(0);
    await learner.send(first, { 2: '0' });
    assert.equal((await learner.read(0))[1].state, 'complete');

    // Another window still has the page from before.
    assert.equal((await learner.send(first, { 2: '1' })).errorcode, QUESTION_OUT_OF_SEQUENCE);

    // Kept in passing, then handed in.
    await learner.send(await learner.read(1), { 4: 'Peat' }, 'save_attempt');
    // Index 0 is the place on the page, not the slot: the first question of page 1 is slot 4.
    assert.match((await learner.read(1))[0].html, /value="Peat"/);
    // No data is sent here, so the answer to slot 4 can only come from the draft.
    assert.equal((await learner.ask('process_attempt', { finishattempt: 1 })).state, 'finished');

    const review = await call('mod_quiz_get_attempt_review', { attemptid: learner.id });
    assert.deepEqual(
        (review.questions as unknown as Question[]).map(({ state }) => state),
        ['finished', 'gradedright', 'gaveup', 'gradedright', 'gaveup', 'gaveup'],
    );
    assert.equal(review.grade, '4');
    // The sequence checks are stale as well, but whether the attempt is open is tested first.
    assert.equal((await learner.send(first, {})).errorcode, 'attemptalreadyclosed');

    const { usergrades } = (await call('gradereport_user_get_grade_items', {
        courseid: 2,
        userid: site.users.first({ username: 'student' })!.id,
    })) as unknown as { usergrades: { gradeitems: { cmid?: number; graderaw: number }[] }[] };
    assert.equal(usergrades[0].gradeitems.find(({ cmid }) => cmid === 17001)?.graderaw, 4);
});

test('an attempt belongs to one person, and goes on in any browser', async () => {
    const { site, call, post } = await useSite();
    const learner = new Learner(call, CHECK_YOURSELF);
    await learner.start();
    await learner.send(await learner.read(0), { 2: '0' });

    // Makes a call function with another person's token, and so a session apart from the first.
    const as = (username: string): TestSite['call'] => {
        const token = site.sessions.getToken(site.users.first({ username })!);

        return (name, parameters = {}) =>
            post('/webservice/rest/server.php?orvelawsrestformat=json', {
                ...Object.fromEntries(Object.entries(parameters).map(([key, value]) => [key, String(value)])),
                wsfunction: name,
                wstoken: token,
            });
    };
    const page = { attemptid: learner.id, page: 0 };

    assert.equal((await as('aiko')('mod_quiz_get_attempt_data', page)).errorcode, 'notyourattempt');
    // "[^>]*" stays inside one tag, so the button with the value 0 itself has to be the checked
    // one.
    assert.match(
        ((await as('student')('mod_quiz_get_attempt_data', page)).questions as unknown as Question[])[1].html,
        /value="0"[^>]*checked/,
    );
    assert.equal((await as('student')('mod_quiz_start_attempt', { quizid: 1 })).errorcode, 'attemptstillinprogress');
});

test('an exam asks for its password, and ends when its time is up', async () => {
    const { site, call } = await useSite();
    assert.equal((await new Learner(call, EXAM).start()).errorcode, 'passworderror');

    const learner = new Learner(call, EXAM, { quizpassword: 'cumulus' });
    await learner.start();
    // The same learner asks here, only without the password.
    const stranger = await call('mod_quiz_get_attempt_data', { attemptid: learner.id, page: 0 });
    assert.equal(stranger.errorcode, 'passworderror');

    const page = await learner.read(0);
    // A draft adds no step, so the same page can be sent again below.
    await learner.send(page, { 2: 'air pressure' }, 'save_attempt');

    const attempt = site.rows(attempts).get(learner.id);
    // With a limit of 20 minutes the end was 5 seconds ago, which is within the 60 seconds of
    // DELIVERY_TIME.
    attempt.timestart -= 20 * 60 + 5;
    assert.equal((await learner.send(page, { 2: 'pressure' })).state, 'inprogress', 'a few seconds on the way');

    // Now 125 seconds late, 65 more than the delivery time allows. The next request ends the
    // attempt before it looks at the answers.
    attempt.timestart -= 120;
    assert.equal((await learner.send([], {})).errorcode, 'attemptalreadyclosed');
    assert.equal(attempt.state, 'finished');
    assert.equal(attempt.slots[1].steps.at(-1)?.state, 'gradedright');
});

test('who is late can still hand in where there is time for it', async () => {
    const { site, call } = await useSite();
    Object.assign(site.rows(quizzes).get(EXAM), { overduehandling: 'graceperiod', graceperiod: 600 });
    const learner = new Learner(call, EXAM, { quizpassword: 'cumulus' });
    await learner.start();
    const page = await learner.read(0);
    // With a limit of 20 minutes this is 120 seconds late. Less the 60 for delivery, 60 remain,
    // which lies within the grace period of 600, so the attempt becomes overdue.
    site.rows(attempts).get(learner.id).timestart -= 22 * 60;

    // Answers are refused now, but handing in without any still works.
    assert.equal((await learner.send(page, { 2: 'pressure' })).errorcode, 'attempterroroverdue');
    assert.equal((await learner.ask('process_attempt', { finishattempt: 1 })).state, 'finished');
});

test('no way back in a quiz that goes only forwards', async () => {
    const { call } = await useSite();
    const learner = new Learner(call, SEQUENTIAL);
    await learner.start();
    const first = await learner.read(0);
    // Opening page 1 leaves page 0 behind. From here on reading, viewing and answering page 0 are
    // all refused.
    await learner.ask('view_attempt', { page: 1 });

    assert.equal((await learner.ask('get_attempt_data', { page: 0 })).errorcode, 'outofsequenceaccess');
    assert.equal((await learner.ask('view_attempt', { page: 0 })).errorcode, 'outofsequenceaccess');
    assert.equal((await learner.send(first, { 1: '0' })).errorcode, 'outofsequenceaccess');
    await learner.read(1);
});

test('answers from the road are taken whenever they come', async () => {
    const { site, call } = await useSite();
    site.rows(quizzes).get(OFFLINE).timelimit = 60;
    const learner = new Learner(call, OFFLINE);
    await learner.start();
    const pages = [...(await learner.read(0)), ...(await learner.read(1)), ...(await learner.read(2))];
    // A day late with a limit of one minute, yet the attempt stays open, since watchTime leaves
    // quizzes alone that allow offline attempts.
    site.rows(attempts).get(learner.id).timestart -= 24 * 3600;

    assert.equal(
        (await learner.send(pages, { 3: 'North', 5: '1' }, 'process_attempt', { finishattempt: 1 })).state,
        'finished',
    );
});

test('nobody makes more attempts than there are', async () => {
    const { call } = await useSite();

    // Each attempt is handed in before the next, as one in progress would block the start.
    for (let number = 0; number < 3; number++) {
        const learner = new Learner(call, SEQUENTIAL);
        await learner.start();
        await learner.ask('process_attempt', { finishattempt: 1 });
    }

    // The refusal comes as a warning without an attempt, not as an error code.
    const { warnings, attempt } = await new Learner(call, SEQUENTIAL).start();
    assert.equal(attempt, undefined);
    assert.match((warnings as unknown as { message: string }[])[0].message, /No more attempts/);
});
