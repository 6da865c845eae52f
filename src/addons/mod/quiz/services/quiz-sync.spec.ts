/*
 * Plays the site's side of a quiz in memory and checks what the quiz services send to it, keep on
 * the device or set aside as refused. An `Exam` holds the state of one attempt; the web service
 * functions set up in `beforeAll` read and change it, and the tests compare it with what is left
 * in the device's database. `network.answer` decides whether a request reaches those functions and
 * whether its reply comes back. Most tests save answers with the connection whole, cut or half
 * cut, then call the sync and look at both sides. `exam`, `quiz` and `network.answer` are shared,
 * so `beforeEach` puts them back before each test.
 */
import { NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { ACTIVITY_LOG_TABLE, SITE_SCHEMA as COURSE_LOG_SCHEMA } from '@core/features/course/services/database/log';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import { QUESTION_SITE_SCHEMA as QUESTION_SCHEMA } from '@core/features/question/services/database/question';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { QuestionAnswersMap } from '@core/features/question/services/types';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreWSError } from '@core/classes/errors/wserror';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import { ReadingStrategy } from '@core/classes/site/types';
import { REFUSED_WORK_TABLE } from '@core/services/database/refused-work';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreNavigator } from '@core/services/navigator';
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { QUESTION_OUT_OF_SEQUENCE } from '@core/site-protocol/question';
import { QUIZ_ATTEMPT_STATES, QUIZ_NAVIGATION_METHODS } from '@core/site-protocol/quiz';
import { useAccounts } from '../../../../testing/unit/account';
import { openFiles } from '../../../../testing/unit/files';
import type { FakeAnswer } from '../../../../testing/unit/network';
import { render } from '../../../../testing/unit/render';
import { QUIZ_COMPONENT } from '../component';
import { type BegunAttempt, PlayedAttempt } from '../classes/played-attempt';
import { AddonModQuizIndexComponent } from '../components/index/index';
import { readOverview } from '../components/index/overview';
import { SITE_SCHEMA } from './database/offline';
import { AddonModQuizPrefetchHandler } from './handlers/prefetch';
import { AddonModQuiz } from './quiz';
import { AddonModQuizOffline } from './quiz-offline';
import { AddonModQuizSync } from './quiz-sync';
import type { QuizAttempt, QuizRecord } from './types';

/**
 * The fake site and the expectations must agree on this id, as it is what the services look the
 * attempt up by.
 */
const ATTEMPT = 31;
/**
 * The error code doubles as the message. That is why a refusal such as `refuse('toolong')` can be
 * found again further down as the reason 'toolong' beside the refused text.
 */
const refuse = (errorcode: string): object => ({ exception: 'core_exception', errorcode, message: errorcode });

/** One attempt at a quiz of three questions, the last of them on a second page. */
class Exam {
    /**
     * Slots 1 and 2 are on page 0, slot 3 is on page 1, and `layout` below has to say the same.
     * `check` starts at 1, the value that `write` sends unless told otherwise, so a fresh form
     * fits a fresh exam.
     */
    questions = [1, 2, 3].map(slot => ({ slot, page: slot < 3 ? 0 : 1, check: 1, answer: '' }));
    state: string = QUIZ_ATTEMPT_STATES.IN_PROGRESS;
    /** What follows when the app says that the time is up. */
    stateAfterTime: string = QUIZ_ATTEMPT_STATES.FINISHED;
    /**
     * Empty means that no password is asked for; `take` then expects a request without preflight
     * data.
     */
    password = '';
    /**
     * When false, the list of attempts is empty and the review is refused with 'invalidrecord', as
     * if the attempt did not exist.
     */
    isListed = true;
    /**
     * When false, the attempt exists but its review is refused with 'noreview', so the app can't
     * read there what has arrived.
     */
    isReviewable = true;

    /** The first page that can still be seen, where there is no way back. */
    page = 0;

    /** Slots that the site leaves out by mistake. */
    missing: number[] = [];

    /**
     * In the order of the slots, with an empty string for a question that has no answer: after
     * 'cirrus' for slot 1 this is `['cirrus', '', '']`.
     */
    get answers(): string[] {
        return this.questions.map(({ answer }) => answer);
    }

    /**
     * Builds a new object at each reading, so a caller holds the state and page of that moment. A
     * test that needs an outdated attempt reads it before it changes the exam.
     */
    get attempt(): QuizAttempt {
        return {
            id: ATTEMPT,
            quiz: 5,
            userid: 3,
            uniqueid: 8,
            layout: '1,2,0,3,0',
            currentpage: this.page,
            state: this.state,
        };
    }

    /**
     * A negative page stands for the whole attempt, as the summary and the review need it. The
     * sequence check is given twice, as a field and as a hidden input in the HTML, and both follow
     * `check`: once 'cirrus' was taken for slot 1, they say 2 and the state is 'complete'.
     */
    describe(isReview: boolean, page = -1): object[] {
        return this.questions
            .filter(question => (page < 0 || question.page === page) && !this.missing.includes(question.slot))
            .map(({ slot, page: ownPage, check, answer }) => ({
                slot,
                page: ownPage,
                type: 'shortanswer',
                sequencecheck: check,
                state: answer ? 'complete' : 'todo',
                html: `<input type="hidden" name="q8:${slot}_:sequencecheck" value="${check}">
                    <input name="q8:${slot}_answer" value="${answer}" ${isReview ? 'readonly' : ''}>`,
            }));
    }

    /**
     * Decides like a site whether answers are accepted, and returns the refusal or, on success,
     * undefined, which the callers turn into their own reply. Every check comes before the first
     * change, so a refused request leaves the exam as it was.
     */
    take(parameters: Record<string, string>): object | undefined {
        // Parameters arrive flattened: `data[0][name]` = 'q8:1_answer' and `data[0][value]` =
        // 'cirrus' become `sent['q8:1_answer'] = 'cirrus'`. The loop ends at the first index
        // without a name, so the indexes have to be without gaps.
        const sent: Record<string, string> = {};
        for (let index = 0; `data[${index}][name]` in parameters; index++) {
            sent[parameters[`data[${index}][name]`]] = parameters[`data[${index}][value]`];
        }

        // An overdue attempt takes no more answers but can still be handed in, so a request
        // without any passes. This has to come before the next check, which would refuse it as
        // closed.
        if (this.state === QUIZ_ATTEMPT_STATES.OVERDUE && !Object.keys(sent).length) {
            return undefined;
        }
        if (this.state !== QUIZ_ATTEMPT_STATES.IN_PROGRESS) {
            return refuse('attemptalreadyclosed');
        }
        // Without a password both sides are undefined. The empty string is turned into undefined
        // because a missing parameter is not equal to ''.
        if (parameters['preflightdata[0][value]'] !== (this.password || undefined)) {
            return refuse('passworderror');
        }

        // Only an answer field counts. A request that has just the sequence check of a question
        // neither changes it nor can fail because of it.
        const touched = this.questions.filter(({ slot }) => `q8:${slot}_answer` in sent);
        // With `page` at 1, an answer to slot 1 or 2 is too late, while slot 3 still passes. At 0
        // this refuses nobody.
        if (touched.some(({ page }) => page < this.page)) {
            return refuse('outofsequenceaccess');
        }
        // One outdated check refuses the whole request, also the answers whose checks are right.
        // Values come as text, hence the conversion of the number.
        if (touched.some(({ slot, check }) => sent[`q8:${slot}_:sequencecheck`] !== String(check))) {
            return refuse(QUESTION_OUT_OF_SEQUENCE);
        }
        // Raising the check makes a second delivery of the same form fail: the first one is taken
        // with check 1, after which the exam expects 2. The tests with lost replies rest on this.
        touched.forEach(question => {
            question.answer = sent[`q8:${question.slot}_answer`];
            question.check++;
        });

        return undefined;
    }
}

describe('Answers that wait for the site', () => {
    // The log schema is among the tables because the test about the summary report reads the
    // activity log directly.
    const { app, network, server, signIn } = useAccounts([
        provideRouter([]),
        { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA, QUESTION_SCHEMA, COURSE_LOG_SCHEMA], multi: true },
    ]);
    // The fake site hands out this very object as its quiz, so a test that changes `navmethod`
    // changes it for the site and the app alike. `beforeEach` sets it back.
    const quiz = { id: 5, course: 7, coursemodule: 50, name: 'Clouds', allowofflineattempts: 1 } as QuizRecord;
    // Replaced before each test, whereas the site id and the database below are set once, after
    // signing in.
    let exam: Exam;
    let siteId: string;
    let db: SQLiteDB;

    /** What stands in the form of a page. */
    const write = (answers: Record<number, string>, check = 1): QuestionAnswersMap =>
        Object.fromEntries(
            Object.entries(answers).flatMap(([slot, answer]) => [
                [`q8:${slot}_:sequencecheck`, String(check)],
                [`q8:${slot}_answer`, answer],
            ]),
        );
    // The three flags at the end are finishing the attempt, time being up, and working offline.
    // The last one is true, so the answers are put on the device even while the connection is
    // whole.
    const saveOffline = (answers: QuestionAnswersMap, finish = false): Promise<void> =>
        AddonModQuiz.processAttempt(quiz, exam.attempt, answers, {}, finish, false, true);
    const sync = () => AddonModQuizSync.syncQuiz(quiz);
    const isWaiting = (): Promise<boolean> => AddonModQuizSync.hasWork(quiz.id);

    /** Lets the site do what it is asked to, and cuts the connection before its answer to one function is there. */
    const loseAnswer = (name: string): void => {
        // The server is asked first, so the exam has already changed when the reply is dropped.
        // Other functions go on working, and the loss lasts until `connect` is called.
        network.answer = (request): FakeAnswer | undefined => {
            const answer = server.answer(request);

            return request.body['wsfunction'] === name ? undefined : answer;
        };
    };
    // Unlike `loseAnswer`, this never asks the server, so the exam stays as it is.
    const cut = (): void => void (network.answer = () => undefined);
    const connect = (): void => void (network.answer = server.answer);

    // The functions read the variable `exam` when they are called, not when they are set up, so
    // they can be registered once and still serve the new `Exam` of each test.
    beforeAll(async () => {
        Object.assign(server.functions, {
            mod_quiz_get_quizzes_by_courses: () => ({ quizzes: [quiz], warnings: [] }),
            mod_quiz_get_quiz_access_information: () => ({
                canattempt: true,
                activerulenames: [],
                accessrules: [],
                preventaccessreasons: [],
            }),
            mod_quiz_get_user_attempts: () => ({ attempts: exam.isListed ? [exam.attempt] : [], warnings: [] }),
            mod_quiz_get_attempt_access_information: () => ({ isfinished: false, preventnewattemptreasons: [] }),
            // Pages arrive as text: '0' is followed by page 1, and any other page is the last one,
            // marked by -1. Pages before `exam.page` are refused, as `take` refuses answers to
            // them.
            mod_quiz_get_attempt_data: ({ page }: Record<string, string>) =>
                Number(page) < exam.page
                    ? refuse('outofsequenceaccess')
                    : {
                          attempt: exam.attempt,
                          nextpage: page === '0' ? 1 : -1,
                          questions: exam.describe(false, Number(page)),
                      },
            mod_quiz_get_attempt_summary: () => ({ questions: exam.describe(false) }),
            // The two refusals mean different things to the app: 'invalidrecord' says that there
            // is no such attempt, 'noreview' that there is one that may not be seen.
            mod_quiz_get_attempt_review: () => {
                if (!exam.isListed) {
                    return refuse('invalidrecord');
                }

                return exam.isReviewable
                    ? { grade: '', attempt: exam.attempt, additionaldata: [], questions: exam.describe(true) }
                    : refuse('noreview');
            },
            mod_quiz_view_attempt: () => ({ status: true, warnings: [] }),
            mod_quiz_save_attempt: (parameters: Record<string, string>) =>
                exam.take(parameters) ?? { status: true, warnings: [] },
            // The answers are taken first, and the state changes only if they were not refused.
            // Finishing goes before time being up, which leads to whatever `stateAfterTime` says.
            // The reply is built last, so that it carries the new state.
            mod_quiz_process_attempt: (parameters: Record<string, string>) => {
                const refusal = exam.take(parameters);
                if (!refusal && parameters['finishattempt'] === '1') {
                    exam.state = QUIZ_ATTEMPT_STATES.FINISHED;
                } else if (!refusal && parameters['timeup'] === '1') {
                    exam.state = exam.stateAfterTime;
                }

                return refusal ?? { state: exam.state, warnings: [] };
            },
        });
        await openFiles(app);
        const site = await signIn();
        [siteId, db] = [site.getId(), site.getDb()];
        // Gives the question type that `describe` hands out, 'shortanswer', a handler. It counts
        // only after `updateHandlers`; one test clears the handlers and calls that again.
        CoreQuestionDelegate.registerHandler({ name: 'Words', type: 'qtype_shortanswer', isEnabled: () => true });
        await CoreQuestionDelegate.updateHandlers();
    });

    // The network is connected before the cached quiz data is invalidated, since the test before
    // may have left it cut. Kept answers, sync times and refused work are deleted by table; the
    // activity log is not among these tables, so its rows can outlive a test.
    beforeEach(async () => {
        exam = new Exam();
        quiz.navmethod = QUIZ_NAVIGATION_METHODS.FREE;
        connect();
        await AddonModQuiz.invalidateQuizData(quiz.course);
        await Promise.all(
            [...SITE_SCHEMA.tables!, ...QUESTION_SCHEMA.tables!, { name: 'sync' }, { name: REFUSED_WORK_TABLE }].map(
                ({ name }) => db.deleteRecords(name),
            ),
        );
    });

    // Undoes the spies only. A function that a test assigns to `server.functions` directly stays
    // for the tests after it, so such a function has to suit them as well.
    afterEach(() => vi.restoreAllMocks());

    test('Nobody is offered another attempt before the site has heard how the last one ended', async () => {
        // Joins the text of the button and the reasons against an attempt in one list, so a single
        // comparison also catches an unexpected reason. The quiz is passed as a copy to keep
        // fields that may be added out of the shared object.
        const readDoor = async (): Promise<string[]> => {
            const { buttonText, preventMessages } = await readOverview({ ...quiz }, siteId);

            return [buttonText, ...preventMessages];
        };
        exam.isListed = false;
        expect(await readDoor()).toEqual(['addon.mod_quiz.attemptquiznow']);

        exam.isListed = true;
        cut();
        // The last argument says that the time is up. The call fails without a connection, but the
        // end of the attempt has to wait on the device, which is what the next reading of the door
        // shows.
        await expect(
            AddonModQuiz.processAttempt(quiz, exam.attempt, write({ 1: 'cirrus' }), {}, false, true),
        ).rejects.toThrow();
        // An empty button text means that no attempt is offered, and exactly one reason has to be
        // given.
        expect(await readDoor()).toEqual(['', expect.stringMatching(/^The time is up.*another attempt/)]);

        connect();
        await sync();
        expect(await readDoor()).toEqual(['addon.mod_quiz.reattemptquiz']);
    });

    test.each([false, true])('Who has begun finds that everywhere (the reply got lost: %s)', async isReplyLost => {
        Object.assign(exam, { isListed: false });
        Object.assign(server.functions, {
            // A second start is refused once the attempt is listed. So after a lost reply, simply
            // starting again can't succeed, and the attempt has to be found in the list of the
            // site.
            mod_quiz_start_attempt: () => {
                if (exam.isListed) {
                    return refuse('attemptstillinprogress');
                }
                exam.isListed = true;

                return { attempt: exam.attempt, warnings: [] };
            },
        });
        const played = new PlayedAttempt(quiz.course, quiz.coursemodule, siteId);
        const opened = await played.fetchData();
        if (isReplyLost) {
            loseAnswer('mod_quiz_start_attempt');
        }

        // Closes the played attempt also when the start fails, so that it doesn't stay open into
        // the next test.
        const { id } = await opened.startOrContinueAttempt().finally(() => played.close());
        expect(id).toBe(ATTEMPT);
        // Without a connection, too.
        const options = { readingStrategy: ReadingStrategy.ONLY_CACHE };
        // Polled, because the list may reach the cache a little after the start has been reported.
        await expect.poll(() => AddonModQuiz.getUserAttempts(quiz.id, options)).toHaveLength(1);
    });

    // The two cases differ on the site. When it could not be reached, slot 1 still has check 1 and
    // no answer; when the reply got lost, it has 'cirrus' and check 2, while the page on the
    // device still writes 1. 'stratus' has to win in both.
    test.each([
        ['the site could not be reached', cut],
        ['the reply got lost', () => loseAnswer('mod_quiz_process_attempt')],
    ])('Who checks an answer on the device in vain, because %s, can still change it', async (_, fail) => {
        const opened = await new PlayedAttempt(quiz.course, quiz.coursemodule, siteId).fetchData();
        await opened.startOrContinueAttempt();
        const button = { id: 'check', name: 'q8:1_-submit', value: '1', disabled: false };
        fail();
        await expect((opened as BegunAttempt).processButton([], write({ 1: 'cirrus' }), button)).rejects.toThrow();
        // The app may end before the answer is changed.
        expect(await isWaiting()).toBe(true);
        // Saved with the old sequence check and handed in at once, so the sync below has to deal
        // with the changed answer and the end of the attempt together.
        await saveOffline(write({ 1: 'stratus' }), true);
        opened.close();

        connect();
        expect(await sync()).toMatchObject({ attemptFinished: true, warnings: [] });
        expect(exam).toMatchObject({ answers: ['stratus', '', ''], state: QUIZ_ATTEMPT_STATES.FINISHED });
    });

    test('What waits of an attempt that was left is tried every few seconds when its own time is nearly up', async () => {
        const readTimes = vi.spyOn(server.functions, 'mod_quiz_get_attempt_access_information');
        // The end is given in seconds, hence the division: 300 seconds from now, that is five
        // minutes. It is read once before the connection is cut, so that the device knows it
        // afterwards.
        readTimes.mockReturnValue({
            endtime: Date.now() / 1000 + 300,
            isfinished: false,
            preventnewattemptreasons: [],
        });
        await AddonModQuiz.getAttemptAccessInformation(quiz.id, ATTEMPT);
        // Replaced so that the job doesn't really send anything while the test watches whether it
        // is asked to.
        const hurry = vi.spyOn(CoreOutboxJob.instance, 'sendAtOnce').mockReturnValue();
        cut();
        const answers = write({ 1: 'cirrus' });
        await expect(AddonModQuiz.processAttempt(quiz, exam.attempt, answers, {}, false, false)).rejects.toThrow();
        expect(await isWaiting()).toBe(true);

        // Now the site does reply, but with a server error, which must count as a reason to try
        // again soon and not as a refusal of the answers.
        network.answer = () => ({ status: 503 });
        await expect(sync()).rejects.toThrow();
        await vi.waitFor(() => expect(hurry).toHaveBeenCalled());
    });

    test('A quiz that was downloaded opens only for who has waited for it', async () => {
        const module = { id: 50, instance: quiz.id, modname: 'quiz', name: 'Clouds' } as CourseModuleRecord;
        // Rendered inside Angular's zone, so that what the component starts is noticed by change
        // detection.
        const door = app.injector
            .get(NgZone)
            .run(() => render(app, AddonModQuizIndexComponent, { module, courseId: quiz.course }));
        const button = await vi.waitFor(() => {
            const found = door.location.nativeElement.querySelector('ion-button[expand]');
            expect(found).not.toBeNull();

            return found as HTMLElement;
        });
        // The download ends at once and the navigation is only recorded, which leaves `isStaying`
        // alone to decide whether the page opens.
        vi.spyOn(AddonModQuizPrefetchHandler.instance, 'prefetch').mockResolvedValue();
        const openPage = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);
        const isStaying = vi.spyOn(CoreNavigator.instance, 'isStaying').mockReturnValue(false);
        button.click();
        // Waiting for this call matters: without it, the expectation that no page was opened would
        // hold simply because the download had not ended yet.
        await vi.waitFor(() => expect(isStaying).toHaveBeenCalled());
        expect(openPage).not.toHaveBeenCalled();

        isStaying.mockReturnValue(true);
        // The click is part of what is tried again, so it is repeated until the page has opened.
        // The button is looked up anew each time, as it may have been rendered again.
        await vi.waitFor(() => {
            door.location.nativeElement.querySelector('ion-button[expand]').click();
            expect(openPage).toHaveBeenCalled();
        });
        door.destroy();
    });

    test('An attempt that was made on the device reaches the site whole, and nothing of it is left', async () => {
        const deleteOfflineData = vi.spyOn(CoreQuestionDelegate.instance, 'deleteOfflineData');
        // Fetched from the network while there is a connection, so the summary of all three
        // questions is known before the attempt goes on offline.
        await AddonModQuiz.getAttemptSummary(ATTEMPT, {}, { readingStrategy: ReadingStrategy.ONLY_NETWORK });
        cut();
        // Saved in two steps, one for each page. The second one finishes the attempt and must add
        // to the first, not replace it: slot 3 alone would leave 'cirrus' and 'stratus' behind.
        await saveOffline(write({ 1: 'cirrus', 2: 'stratus' }));
        await saveOffline(write({ 3: 'nimbus' }), true);
        expect(await AddonModQuiz.isAttemptFinishedOffline(ATTEMPT)).toBe(true);
        // A failed sync must neither lose the answers nor mark them as sent.
        await expect(sync()).rejects.toThrow();
        expect(await isWaiting()).toBe(true);

        connect();
        expect(await sync()).toEqual({ attemptFinished: true, updated: true, warnings: [] });
        expect(exam).toMatchObject({ answers: ['cirrus', 'stratus', 'nimbus'], state: QUIZ_ATTEMPT_STATES.FINISHED });
        // Passing the name of the table to `expect` shows which one still has rows when this
        // fails.
        for (const { name } of [...SITE_SCHEMA.tables!, ...QUESTION_SCHEMA.tables!]) {
            expect(await db.countRecords(name), name).toBe(0);
        }
        // Types that plug-ins bring may have kept something, too.
        expect(deleteOfflineData.mock.calls.map(([{ slot }]) => slot)).toEqual([1, 2, 3]);
    });

    test('The summary need not be there to keep answers', async () => {
        // Cut before anything is read, so the answers have to be kept without a fresh summary and
        // find their questions at the sync.
        cut();
        await saveOffline(write({ 1: 'cirrus' }));

        connect();
        await sync();
        expect(exam.answers).toEqual(['cirrus', '', '']);
    });

    test('When only the reply gets lost, what the user writes then is still taken', async () => {
        // The misspelt 'cirus' really reaches the site, which raises the checks of slots 1 and 2
        // to 2. The correction is then saved with check 1. Sent like that it would be refused as
        // out of sequence, so the sync has to recognise that the change on the site was its own.
        await saveOffline(write({ 1: 'cirus', 2: 'stratus' }));
        loseAnswer('mod_quiz_process_attempt');
        await expect(sync()).rejects.toThrow();
        expect(exam.answers).toEqual(['cirus', 'stratus', '']);

        // The page on the device still has the old sequence checks.
        await saveOffline(write({ 1: 'cirrus', 2: 'stratus' }));
        connect();
        expect(await sync()).toMatchObject({ warnings: [] });
        expect(exam.answers).toEqual(['cirrus', 'stratus', '']);
        expect(await isWaiting()).toBe(false);
    });

    test.each([true, false])(
        'A lost reply to the end of an attempt is no reason to worry anybody',
        async isReviewable => {
            await saveOffline(write({ 1: 'cirrus' }), true);
            // The site has finished the attempt, so sending again would be refused with
            // 'attemptalreadyclosed'. The sync has to find out that the end was its own doing,
            // also when the review can't be read and the answers can't be compared.
            loseAnswer('mod_quiz_process_attempt');
            await expect(sync()).rejects.toThrow();

            connect();
            exam.isReviewable = isReviewable;
            expect(await sync()).toMatchObject({ warnings: [] });
            expect(await isWaiting()).toBe(false);
        },
    );

    describe('that the site can’t take stay readable', () => {
        // Pairs the text that the user can read with the reason given for it. An empty list
        // therefore also proves that no answer was set aside without need.
        const getRefused = async (): Promise<[string, string][]> =>
            (await CoreRefusedWork.getAll(siteId)).map(({ text, reason }) => [text, reason]);

        test('when their question has changed there: the others arrive, and the attempt stays open', async () => {
            // The markup inside the answer checks that it is shown as typed: the refused text is
            // HTML, so `<b>` has to come out escaped.
            await saveOffline(write({ 1: 'cirrus', 3: 'nim<b>us' }), true);
            // Index 2 is slot 3. Its check is now 4 while the saved form says 1, and it has an
            // answer that must not be overwritten. Slot 1 still fits and goes through.
            Object.assign(exam.questions[2], { check: 4, answer: 'from elsewhere' });

            const { warnings, attemptFinished } = await sync();
            expect(exam.answers).toEqual(['cirrus', '', 'from elsewhere']);
            // Finishing would have closed the attempt without the refused answer, so the request
            // to finish is dropped and the user is told to hand it in again.
            expect(attemptFinished).toBe(false);
            expect(warnings).toEqual([expect.stringContaining('hand it in again')]);
            expect(await getRefused()).toEqual([['<p>nim&lt;b&gt;us</p>', expect.stringContaining('have changed')]]);
            expect(await isWaiting()).toBe(false);
        });

        test('when the attempt was finished elsewhere, also after another page was typed', async () => {
            await AddonModQuizOffline.keepTypedAnswers(quiz, exam.attempt, write({ 1: 'cirrus' }));
            exam.state = QUIZ_ATTEMPT_STATES.FINISHED;
            await sync();
            // Typed after the first sync has already set 'cirrus' aside. Both have to end up in
            // one entry, in the order in which they were typed, rather than the second replacing
            // the first.
            await AddonModQuizOffline.keepTypedAnswers(quiz, exam.attempt, write({ 1: 'stratus' }));
            await sync();

            expect(await getRefused()).toEqual([['<p>cirrus</p><p>stratus</p>', expect.stringContaining('is over')]]);
        });

        test('and hold back nothing that was typed afterwards', async () => {
            // Makes the form for slot 1 outdated before it is sent, 1 against 4, so 'cirrus' is
            // refused while slot 2 keeps its valid check.
            exam.questions[0].check = 4;
            await AddonModQuizOffline.keepTypedAnswers(quiz, exam.attempt, write({ 1: 'cirrus' }));
            // The learner goes on with the attempt, and is cut off when the time is up.
            await AddonModQuizSync.sendTypedAnswers(quiz, exam.attempt, {});
            cut();
            // The end goes out with 'stratus' alone. The answer refused before must not be mixed
            // in again, or the site would refuse both and the attempt would not be finished.
            const end = AddonModQuiz.processAttempt(quiz, exam.attempt, write({ 2: 'stratus' }), {}, false, true);
            await expect(end).rejects.toThrow();
            connect();
            await sync();

            expect(exam).toMatchObject({ answers: ['', 'stratus', ''], state: QUIZ_ATTEMPT_STATES.FINISHED });
            expect(await getRefused()).toEqual([['<p>cirrus</p>', expect.stringContaining('have changed')]]);
        });

        test('when the time was up before they came', async () => {
            await AddonModQuizOffline.keepTypedAnswers(quiz, exam.attempt, write({ 1: 'cirrus' }));
            // `take` refuses answers to an overdue attempt with the same code as for a finished
            // one, yet the reason shown has to speak of the time.
            exam.state = QUIZ_ATTEMPT_STATES.OVERDUE;
            await sync();

            expect(await getRefused()).toEqual([['<p>cirrus</p>', 'The time is up.']]);
        });

        test('when their page was left for good on another device', async () => {
            quiz.navmethod = QUIZ_NAVIGATION_METHODS.SEQUENTIAL;
            // Read before the page changes, so the app works with an attempt that is still on page
            // 0 while the site has moved on to page 1.
            const { attempt } = exam;
            exam.page = 1;
            await expect(AddonModQuiz.processAttempt(quiz, attempt, write({ 1: 'cirrus' }), {})).rejects.toThrow();
            await sync();

            expect(await getRefused()).toEqual([['<p>cirrus</p>', expect.stringContaining('have changed')]]);
        });

        test.each([true, false])('with their own files (made on the device: %s)', async isOnDevice => {
            // The folder depends on the course module and the slot, here '50_1', and not on the
            // attempt. The next attempt therefore writes to the same place, which is what makes
            // separate copies necessary.
            const folder = CoreQuestion.getQuestionFolder('essay', QUIZ_COMPONENT, `${quiz.coursemodule}_1`);
            const answers = { ...write({ 1: 'cirrus' }), 'q8:1_attachments_offline': '{"online":[],"offline":1}' };
            const read = (files: FileEntry[]) => Promise.all(files.map(file => CoreFile.readFile(file.toURL())));
            await CoreFile.writeFile(`${folder}/sky.jpg`, 'my photo');
            await (isOnDevice
                ? saveOffline(answers, true)
                : AddonModQuizOffline.keepTypedAnswers(quiz, exam.attempt, answers));
            // Finished elsewhere, so the sync has to set aside the answer together with its photo.
            exam.state = QUIZ_ATTEMPT_STATES.FINISHED;
            await sync();

            // The next attempt.
            await CoreFile.writeFile(`${folder}/sky.jpg`, 'another photo');
            const [work] = await CoreRefusedWork.getAll(siteId);
            // Read after the file of the same name was replaced, so this passes only if the
            // refused work has its own copy.
            expect(await read(await CoreRefusedWork.getFiles(work, siteId))).toEqual(['my photo']);

            exam.state = QUIZ_ATTEMPT_STATES.IN_PROGRESS;
            const sent: string[] = [];
            // Stands in for the upload and reads the stored files at the moment of sending. The
            // type is changed to 'essay' because the files lie in the folder of that type, while
            // the exam calls its questions 'shortanswer'.
            vi.spyOn(CoreQuestionDelegate.instance, 'prepareSyncData').mockImplementation(
                async (question, _answers, ...place) => {
                    const essay = { ...question, type: 'essay' };
                    sent.push(...(await read(await CoreQuestionHelper.getStoredQuestionFiles(essay, ...place))));
                },
            );
            // Sending again has to take the old photo, remove it from the refused work afterwards,
            // and leave the photo of the next attempt alone.
            expect(await AddonModQuizSync.sendAgain(work.rows, siteId)).toBe(true);
            expect(sent).toEqual(['my photo']);
            expect(await CoreRefusedWork.getFiles(work, siteId)).toEqual([]);
            expect(await CoreFile.readFile(`${folder}/sky.jpg`)).toBe('another photo');
        });

        test('and go with the files that an earlier version of the app has left with those of the quiz', async () => {
            const folder = CoreQuestion.getQuestionFolder('essay', QUIZ_COMPONENT, `${quiz.coursemodule}_1`);
            const answers = { ...write({ 1: 'cirrus' }), 'q8:1_attachments_offline': '{"online":[],"offline":1}' };
            // Clears the place for unsent files, and the photo is written only after the answers
            // are kept. So it lies in the folder of the quiz and nowhere else, and the sync has to
            // look for it there.
            await CoreFile.removeDir(`${CoreFile.getUnsentFolder(siteId)}/offlinequestion`);
            await AddonModQuizOffline.keepRest(quiz, exam.attempt.id, answers);
            await CoreFile.writeFile(`${folder}/sky.jpg`, 'my photo');
            const sent: string[] = [];
            vi.spyOn(CoreQuestionDelegate.instance, 'prepareSyncData').mockImplementation(
                async (question, _answers, ...place) => {
                    const essay = { ...question, type: 'essay' };
                    const files = await CoreQuestionHelper.getStoredQuestionFiles(essay, ...place);
                    sent.push(...files.map(({ name }) => name));
                },
            );

            await sync();
            expect(sent).toEqual(['sky.jpg']);
        });

        test('when the site refuses a file: the other answers arrive, and the attempt can be handed in again', async () => {
            await saveOffline(write({ 1: 'cirrus', 2: 'stratus', 3: 'nimbus' }), true);
            const upload = vi.spyOn(CoreQuestionDelegate.instance, 'prepareSyncData');
            // Fails for slot 2 alone, with an error of the site and not of the network, so trying
            // again later would not help. Slots 1 and 3 have to arrive all the same.
            upload.mockImplementation(async ({ slot }) => {
                if (slot === 2) {
                    throw new CoreWSError(refuse('toolarge'));
                }
            });
            await sync();

            // Although the attempt was handed in, it stays in progress on the site, and the mark
            // that it was finished is gone from the device as well.
            expect(exam).toMatchObject({ answers: ['cirrus', '', 'nimbus'], state: QUIZ_ATTEMPT_STATES.IN_PROGRESS });
            expect(await getRefused()).toEqual([[expect.stringContaining('stratus'), 'toolarge']]);
            expect(await AddonModQuiz.isAttemptFinishedOffline(ATTEMPT)).toBe(false);
            expect(await AddonModQuiz.isLastAttemptOfflineUnfinished(quiz)).toBe(true);

            upload.mockRestore();
            // Slot 1 is changed once more with check 1 although the site is at 2 by now, and slot
            // 2 gets its answer again, this time without a refusal.
            await saveOffline(write({ 1: 'cumulus', 2: 'stratus' }));
            // Hands in without any answers, as from the summary; those saved just before must
            // stay.
            await saveOffline({}, true);
            expect(await AddonModQuiz.isAttemptFinishedOffline(ATTEMPT)).toBe(true);
            expect(await sync()).toMatchObject({ attemptFinished: true, warnings: [] });
            expect(exam.answers).toEqual(['cumulus', 'stratus', 'nimbus']);
            // Once the site has taken a new answer to slot 2, the refused one no longer needs to
            // be shown.
            expect(await getRefused()).toEqual([]);
        });

        test('when the site refuses them for their content', async () => {
            await saveOffline(write({ 1: 'cirrus' }));
            // Replaces the decision of this one exam, so the refusal depends on neither check nor
            // state. The answer moves to the refused work, while the attempt on the device can be
            // continued.
            vi.spyOn(exam, 'take').mockReturnValue(refuse('toolong'));
            await sync();

            expect(await getRefused()).toEqual([['<p>cirrus</p>', 'toolong']]);
            expect(await AddonModQuiz.isLastAttemptOfflineUnfinished(quiz)).toBe(true);
        });
    });

    describe('stay on the device', () => {
        test('while no account is in use: nobody knows how answers of each type are sent', async () => {
            await saveOffline(write({ 1: 'cirrus' }));
            // Without handlers the app can't prepare the answers. It has to stop before sending,
            // rather than send them unprepared.
            CoreQuestionDelegate.clearSiteHandlers();
            await expect(sync()).rejects.toThrow();
            expect(exam.answers).toEqual(['', '', '']);

            await CoreQuestionDelegate.updateHandlers();
            await sync();
            expect(exam.answers).toEqual(['cirrus', '', '']);
        });

        // Each case is a fault that can pass, so the answers may be neither sent in part nor set
        // aside as refused. The password leads to 'passworderror' in `take`; the other two leave
        // the sync without a full view of the questions.
        test.each<[string, () => void]>([
            ['while the site leaves out a question', () => (exam.missing = [1])],
            ['while the site wants another password', () => (exam.password = 'cumulus')],
            ['while the page cannot be read anew', () => loseAnswer('mod_quiz_get_attempt_data')],
        ])('%s', async (_, fail) => {
            await saveOffline(write({ 1: 'cirrus', 3: 'nimbus' }));
            // Runs after the answers were saved, so it disturbs the sync and not the saving.
            fail();
            await expect(sync()).rejects.toThrow();
            expect(await isWaiting()).toBe(true);

            // Resets both fields whichever case ran, so the second sync meets a site in order.
            [exam.missing, exam.password] = [[], ''];
            connect();
            expect((await sync()).warnings).toEqual([]);
            expect(exam.answers).toEqual(['cirrus', '', 'nimbus']);
        });

        test('unless the site says that there is no such attempt', async () => {
            await saveOffline(write({ 1: 'cirrus' }));
            exam.isListed = false;
            // The attempt is missing from the list, but the review is refused with a code other
            // than 'invalidrecord'. That doesn't say that the attempt is gone, so the answers have
            // to stay. The function before is captured and still used while the attempt is listed,
            // because this replacement outlasts the test.
            server.functions['mod_quiz_get_attempt_review'] = (original => () =>
                exam.isListed ? original({}, server.users[0]) : refuse('attemptclosed'))(
                server.functions['mod_quiz_get_attempt_review'],
            );
            await expect(sync()).rejects.toThrow();
            expect(await isWaiting()).toBe(true);
        });
    });

    test('A quiz without a way back is sent in the middle and at the end, also when the first time fails half-way', async () => {
        quiz.navmethod = QUIZ_NAVIGATION_METHODS.SEQUENTIAL;
        // Viewing a page is what moves the exam on. From then on `take` refuses answers to the
        // pages before it, so answers have to be sent before the next page is viewed.
        server.functions['mod_quiz_view_attempt'] = ({ page }) => {
            exam.page = Number(page);

            return { status: true, warnings: [] };
        };

        await saveOffline(write({ 1: 'cirrus', 2: '' }));
        await AddonModQuizOffline.setAttemptCurrentPage(ATTEMPT, 1);
        // The answers and the change of page both get through, and the sync fails only afterwards.
        // The second sync must not send page 0 again, since that would be refused as out of
        // sequence and set aside.
        loseAnswer('mod_quiz_get_attempt_summary');
        await expect(sync()).rejects.toThrow();
        expect(exam).toMatchObject({ answers: ['cirrus', '', ''], page: 1 });

        connect();
        expect(await sync()).toMatchObject({ warnings: [], attemptFinished: false });
        expect(await isWaiting()).toBe(false);
        // Read from the cache alone, to show that the device has learned the new page from the
        // sync and would continue there offline.
        const [attempt] = await AddonModQuiz.getUserAttempts(quiz.id, { readingStrategy: ReadingStrategy.ONLY_CACHE });
        expect(attempt.currentpage).toBe(1);

        // Slot 3 is on page 1, which is still open, so the rest of the attempt can follow and end
        // it.
        await saveOffline(write({ 3: 'nimbus' }), true);
        expect(await sync()).toMatchObject({ warnings: [], attemptFinished: true });
        expect(exam.answers).toEqual(['cirrus', '', 'nimbus']);
    });

    test('The password of a quiz does not wait in the clear with the report that its summary was seen', async () => {
        const views: object[] = [];
        server.functions['mod_quiz_view_attempt_summary'] = parameters => {
            views.push(parameters);

            return { status: true, warnings: [] };
        };
        const view = () => AddonModQuiz.logViewAttemptSummary(ATTEMPT, { quizpassword: 'cumulus' }, quiz.id);

        cut();
        // Two views at the same time, while the connection is cut, must leave a single waiting
        // report.
        await Promise.all([view(), view()]);
        const rows = await db.getAllRecords<{ ws: string }>(ACTIVITY_LOG_TABLE);
        // A report of an earlier test may still be waiting.
        expect(rows.filter(({ ws }) => ws === 'mod_quiz_view_attempt_summary')).toHaveLength(1);
        // Looks through whole rows, so the password would be found in any column. It still has to
        // be part of the request in the end, as the last expectation demands.
        expect(JSON.stringify(rows)).not.toContain('cumulus');

        connect();
        await CoreCourseLogHelper.syncSite(siteId, true);
        expect(views).toMatchObject([{ attemptid: String(ATTEMPT), 'preflightdata[0][value]': 'cumulus' }]);
    });

    test('A choice that was taken back on the device does not come back', async () => {
        await saveOffline(write({ 1: 'cirrus' }));
        // The form now has the sequence check but no answer field, as when a choice is cleared.
        // Merging it with the saved form must drop the earlier 'cirrus', or it would still be
        // sent.
        await saveOffline({ 'q8:1_:sequencecheck': '1' });
        await sync();

        expect(exam.answers).toEqual(['', '', '']);
    });

    test('Whoever goes on with an attempt doesn’t wait until the quiz is downloaded again', async () => {
        const service = AddonModQuizSync.instance as unknown as { updateDownload(): Promise<void> };
        // A promise that never settles: if the sync waited for the download, the test would run
        // into its time limit.
        const download = vi.spyOn(service, 'updateDownload').mockReturnValue(new Promise(() => undefined));
        await saveOffline(write({ 1: 'Rain' }));

        expect(await sync()).toMatchObject({ updated: true });
        expect(download).toHaveBeenCalled();
    });

    describe('typed on the site', () => {
        // Goes through `saveAttempt`, which talks to the site at once, unlike `saveOffline`.
        const save = (answers: QuestionAnswersMap): Promise<void> =>
            AddonModQuiz.saveAttempt(quiz, exam.attempt, answers, {});

        test('are on the device until the site has them', async () => {
            cut();
            await expect(save(write({ 1: 'cirrus' }))).rejects.toThrow();
            expect(await isWaiting()).toBe(true);

            connect();
            await AddonModQuizSync.syncSite(siteId, true);
            expect(exam.answers).toEqual(['cirrus', '', '']);
            expect(await isWaiting()).toBe(false);
        });

        test('stay when they were typed while others were on their way', async () => {
            // Puts 'cirrus' on the device while 'cir' is on its way. When the reply comes, only
            // what was sent may be cleared, so the newer answer still has to wait.
            network.answer = async request => {
                if (request.body['wsfunction'] === 'mod_quiz_save_attempt') {
                    await AddonModQuizOffline.keepTypedAnswers(quiz, exam.attempt, write({ 1: 'cirrus' }));
                }

                return server.answer(request);
            };
            await save(write({ 1: 'cir' }));
            expect(await isWaiting()).toBe(true);
        });

        test('keep the files that wait beside them, while the site has only its draft of these', async () => {
            const photo = { 'q8:1_attachments_offline': '{"online":[],"offline":1}' };
            // The form sent next doesn't mention the files. After the failure, the kept answers
            // must have the new text and still the note about the waiting photo.
            await AddonModQuizOffline.keepTypedAnswers(quiz, exam.attempt, { ...write({ 1: 'cir' }), ...photo });
            cut();
            const sending = AddonModQuiz.processAttempt(quiz, exam.attempt, write({ 1: 'cirrus' }), {});
            await expect(sending).rejects.toThrow();

            const [{ answers }] = await AddonModQuizOffline.getTypedAnswers(quiz.id);
            expect(JSON.parse(answers)).toEqual({ ...write({ 1: 'cirrus' }), ...photo });
        });

        test('are sent by a device that has no room for them, also those that have waited there', async () => {
            await AddonModQuizOffline.keepTypedAnswers(quiz, exam.attempt, write({ 2: 'stratus' }));
            // Every insertion fails from here on, but 'stratus' was stored before. Sending must
            // not depend on being able to write, neither for old answers nor for new ones.
            vi.spyOn(db, 'insertRecord').mockRejectedValue(new Error('The disk is full'));
            await sync();
            expect(exam.answers).toEqual(['', 'stratus', '']);

            await save(write({ 1: 'cirrus' }));
            expect(exam.answers).toEqual(['cirrus', 'stratus', '']);
        });

        // The site may close the attempt at once, make it overdue or leave it open. An overdue one
        // has to be handed in with a further request without answers, which `take` allows, so it
        // ends as finished too. If it is left open, the user gets the warning 'In progress'.
        test.each([
            { stateAfterTime: QUIZ_ATTEMPT_STATES.FINISHED, attemptFinished: true },
            { stateAfterTime: QUIZ_ATTEMPT_STATES.OVERDUE, attemptFinished: true },
            // A teacher has given more time meanwhile.
            { stateAfterTime: QUIZ_ATTEMPT_STATES.IN_PROGRESS, attemptFinished: false },
        ])(
            'are sent later when the time was up without a connection: %j',
            async ({ stateAfterTime, attemptFinished }) => {
                cut();
                const end = AddonModQuiz.processAttempt(quiz, exam.attempt, write({ 1: 'cirrus' }), {}, false, true);
                await expect(end).rejects.toThrow();

                connect();
                // Set after the failed call, so the site decides only when the sync brings the
                // news that the time is up.
                exam.stateAfterTime = stateAfterTime;
                expect(await sync()).toMatchObject({
                    attemptFinished,
                    warnings: attemptFinished ? [] : ['In progress'],
                });
                expect(exam).toMatchObject({
                    answers: ['cirrus', '', ''],
                    state: attemptFinished ? QUIZ_ATTEMPT_STATES.FINISHED : stateAfterTime,
                });
                expect(await isWaiting()).toBe(false);
            },
        );

        test('are on the page that the player shows next', async () => {
            await AddonModQuizOffline.keepTypedAnswers(quiz, exam.attempt, write({ 1: 'cirrus' }));

            // An empty list means that there is nothing to tell the user. The answers are on the
            // site before the player asks for its next page, and the attempt has not been finished
            // by sending them.
            expect(await AddonModQuizSync.sendTypedAnswers(quiz, exam.attempt, {})).toEqual([]);
            expect(exam).toMatchObject({ answers: ['cirrus', '', ''], state: QUIZ_ATTEMPT_STATES.IN_PROGRESS });
            expect(await isWaiting()).toBe(false);
        });
    });
});
