/*
 * Runs the auto-save of a quiz page against a small real form and a faked clock, and checks what
 * is saved where, and when. The calls that save on the device or the site are replaced by ones
 * that write into a shared log, so most tests open a page, type, let the clock run and compare
 * that log. Answers are read from the form by the real code. Each test starts with a new screen,
 * log and saver, and the saver has to leave its page before the real clock returns.
 */
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreFileSession } from '@core/services/file-session';
import { CoreDomUtils } from '@core/services/utils/dom';
import { QUESTION_OUT_OF_SEQUENCE } from '@core/site-protocol/question';
import { wait } from '@core/utils/timing';
import { useApp } from '../../../../testing/unit/app';
import { QUIZ_COMPONENT } from '../component';
import { AddonModQuiz } from '../services/quiz';
import { AddonModQuizOffline } from '../services/quiz-offline';
import type { QuizAttempt, QuizRecord } from '../services/types';
import { type AnsweredPage, AddonModQuizAutoSave } from './auto-save';

const FORM = 'answers';

describe('the answers of a page', () => {
    useApp();

    let screen: HTMLElement;
    let autoSave: AddonModQuizAutoSave;
    // What the saver tells its listeners, in order. A false is there before any save has failed,
    // so the first failure appears as the second entry.
    let errors: boolean[];
    /** What happened, with the seconds since the page was there. */
    let log: [number, string, unknown][];
    let start: number;

    // Takes down the field of slot 1 alone, under the seconds since the start: a save 4000 ms
    // after it becomes 4.
    const note = (event: string, answers: QuestionAnswersMap): void => {
        log.push([(Date.now() - start) / 1000, event, answers['q1:1_answer']]);
    };
    // Opens a page on the same saver, also in place of one that is open. The period of 60 seconds
    // lies behind the times in the log: an answer kept on the device at 1 goes to the site at 61.
    const open = (page: Partial<AnsweredPage> = {}): void =>
        autoSave.startCheckChangesProcess({
            quiz: { id: 1, course: 2, coursemodule: 3 } as QuizRecord,
            attempt: { id: 4, state: 'inprogress' } as QuizAttempt,
            questions: [{ slot: 1, type: 'shortanswer', html: '' }] as AttemptQuestion[],
            preflightData: {},
            offline: false,
            period: 60_000,
            fixSequenceChecks: vi.fn(async () => undefined),
            ...page,
        });
    // The key event comes before the new value, as in a browser, and bubbles so that elements
    // around the field can hear it. Setting the value without it stands for a change that nobody
    // typed.
    const type = (text: string): void => {
        const field = screen.querySelector('input')!;

        field.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true }));
        field.value = text;
    };
    const addScreen = (): HTMLElement => {
        const element = document.createElement('div');
        element.innerHTML = `<form name="${FORM}"><input name="q1:1_answer"></form><button id="notice"></button>`;

        return document.body.appendChild(element);
    };

    beforeEach(() => {
        vi.useFakeTimers();
        // Read after the timers are faked, since they replace Date as well. The log then counts in
        // the time that the tests advance.
        start = Date.now();
        log = [];
        errors = [];
        screen = addScreen();
        autoSave = new AddonModQuizAutoSave(screen, FORM, '#notice', 'site');
        autoSave.onError().subscribe(hasError => errors.push(hasError));
        vi.spyOn(AddonModQuizOffline.instance, 'keepTypedAnswers').mockImplementation(
            async (_quiz, _attempt, answers) => {
                note('device', answers);

                return {} as never;
            },
        );
        // The same call serves both places, and its fifth argument tells them apart. Attempts made
        // on the device are saved through it, too, and not through the one for typed answers.
        vi.spyOn(AddonModQuiz.instance, 'saveAttempt').mockImplementation(
            async (_quiz, _attempt, answers, _, offline) => note(offline ? 'device' : 'site', answers),
        );
    });

    afterEach(() => {
        // Comes first, while the timers are still faked and the saving calls still replaced, so
        // that nothing the saver does on leaving reaches the real services.
        autoSave.leavePage();
        screen.remove();
        vi.restoreAllMocks();
        vi.useRealTimers();
    });

    test('They are on the device as soon as somebody pauses, and on the site after one period', async () => {
        // A page that was left, with a form of the same name.
        const left = addScreen();
        // Put first in the document, so that a search by form name through the whole document
        // would find the wrong form. The saver has to look inside its own element.
        document.body.prepend(left);

        open();
        await vi.advanceTimersByTimeAsync(3000);
        type('reed');
        expect(autoSave.hasUnsavedAnswers).toBe(true);
        await vi.advanceTimersByTimeAsync(117_000);

        // Typed at 3, kept after a pause of one second at 4, and sent one period later at 64. The
        // clock runs on to 120 without a further entry, since nothing has changed.
        expect(log).toEqual([
            [4, 'device', 'reed'],
            [64, 'site', 'reed'],
        ]);
        expect(autoSave.hasUnsavedAnswers).toBe(false);
        left.remove();
    });

    test('Those of the first moments count, and what editors write by themselves does not', async () => {
        open();
        screen.querySelector('input')!.value = 'written by the page';
        await vi.advanceTimersByTimeAsync(6000);
        expect(log).toEqual([]);

        open();
        type('early');
        await vi.advanceTimersByTimeAsync(5000);
        expect(log).toEqual([[7, 'device', 'early']]);
    });

    test('Those typed while the page was drawn are kept, too', async () => {
        type('at once');
        open();
        expect(autoSave.hasUnsavedAnswers).toBe(true);
        await vi.advanceTimersByTimeAsync(5000);
        expect(log).toEqual([[1, 'device', 'at once']]);

        // The field still holds the text, but leaving forgets that somebody typed it. The page
        // opened next takes it as its starting point.
        autoSave.leavePage();
        open();
        expect(autoSave.hasUnsavedAnswers).toBe(false);
    });

    test('They go to the site when the page is hidden: the time may be up before it is seen again', async () => {
        open();
        type('reed');
        const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
        document.dispatchEvent(new Event('visibilitychange'));
        await vi.advanceTimersByTimeAsync(1000);
        // Both entries are at 0: hiding the page waits neither for the pause nor for the period.
        expect(log).toEqual([
            [0, 'device', 'reed'],
            [0, 'site', 'reed'],
        ]);

        hidden.mockReturnValue(false);
        document.dispatchEvent(new Event('visibilitychange'));
        await vi.advanceTimersByTimeAsync(120_000);
        expect(log).toHaveLength(2);
    });

    test('Files that take long don’t bring old answers over what was typed since, nor beside a page on its way', async () => {
        const prepare = vi.spyOn(CoreQuestionHelper.instance, 'prepareAnswers');
        const prepareSlowly = (): void => {
            // Preparing for the device takes no time, but for the site ten seconds. That leaves a
            // gap in which the answers can change before they are sent.
            prepare.mockImplementation(async (_questions, answers, offline) => {
                await wait(offline ? 0 : 10_000);

                return answers;
            });
        };

        open();
        type('old');
        prepareSlowly();
        await vi.advanceTimersByTimeAsync(67_000);
        type('new');
        await vi.advanceTimersByTimeAsync(20_000);
        // The old answer begins its way to the site at 61 and would be ready at 71. The new one is
        // typed at 67, so the old one is dropped after its preparation and never noted for the
        // site.
        expect(log.map(([, ...entry]) => entry)).toEqual([
            ['device', 'old'],
            ['device', 'new'],
            ['site', 'new'],
        ]);

        type('newest');
        await vi.advanceTimersByTimeAsync(48_000);
        const sending = autoSave.sendPage({} as QuizRecord, [], () => wait(30_000));
        await vi.advanceTimersByTimeAsync(31_000);
        await sending;
        // The callback given to sendPage writes nothing into the log. The one entry is the earlier
        // 'new', so 'newest' was not sent by the saver beside the page.
        expect(log.filter(([, place]) => place === 'site')).toHaveLength(1);
    });

    test('Without saves on the site, or made on the device, they are only there', async () => {
        open({ offline: true });
        type('a');
        await vi.advanceTimersByTimeAsync(60_000);
        open({ period: 0 });
        type('b');
        await vi.advanceTimersByTimeAsync(120_000);

        // The first entry comes from the attempt made on the device, the second from the page with
        // a period of 0. Neither is followed by one for the site, although two minutes pass after
        // the second.
        expect(log).toEqual([
            [1, 'device', 'a'],
            [61, 'device', 'b'],
        ]);
    });

    test('While the site can’t be reached, one notice says so, and they are sent again', async () => {
        const save = vi.mocked(AddonModQuiz.instance.saveAttempt);
        const show = vi.spyOn(autoSave, 'showAutoSaveError').mockResolvedValue();
        save.mockRejectedValueOnce(new Error('offline')).mockRejectedValueOnce(new Error('offline'));

        open();
        type('reed');
        await vi.advanceTimersByTimeAsync(130_000);
        // The sends at 61 and 121 both fail, yet listeners hear of it once and the notice opens
        // once.
        expect(errors).toEqual([false, true]);
        expect(show).toHaveBeenCalledTimes(1);

        type('sedge');
        await vi.advanceTimersByTimeAsync(60_000);
        expect(errors).toEqual([false, true, false]);
        // The next try comes one period after the failure at 121, not after the typing at 130, and
        // takes the newest text with it.
        expect(log.at(-1)).toEqual([181, 'site', 'sedge']);
    });

    test('Nobody is told that the device has them when it has no room', async () => {
        const showNotice = vi.spyOn(CoreDomUtils.instance, 'openPopover').mockResolvedValue(undefined);
        vi.mocked(AddonModQuizOffline.instance.keepTypedAnswers).mockRejectedValueOnce(new Error('The disk is full'));
        vi.mocked(AddonModQuiz.instance.saveAttempt).mockRejectedValue(new Error('offline'));

        open();
        type('reed');
        await vi.advanceTimersByTimeAsync(1000);
        await autoSave.showAutoSaveError();
        await vi.advanceTimersByTimeAsync(5000);
        await autoSave.showAutoSaveError();

        // The first notice follows the failed attempt to keep the answers at 1. By the second,
        // another attempt has worked at 5, so the wording no longer speaks of a full device.
        expect(showNotice.mock.calls.map(([{ componentProps }]) => componentProps)).toEqual([
            { message: 'addon.mod_quiz.connectionerrorfull' },
            { message: 'addon.mod_quiz.connectionerror' },
        ]);
        expect(log).toEqual([[5, 'device', 'reed']]);
    });

    test('Old sequence checks are renewed without a word', async () => {
        const fixSequenceChecks = vi.fn(async () => undefined);
        vi.mocked(AddonModQuiz.instance.saveAttempt).mockRejectedValueOnce({ errorcode: QUESTION_OUT_OF_SEQUENCE });

        open({ fixSequenceChecks });
        type('reed');
        await vi.advanceTimersByTimeAsync(70_000);

        expect(fixSequenceChecks).toHaveBeenCalledTimes(1);
        // Still 61: the checks are renewed and the answers read and sent again at once, without
        // waiting for another period.
        expect(log.at(-1)).toEqual([61, 'site', 'reed']);
        expect(errors).toEqual([false, false]);
    });

    test('What was answered on another device meanwhile stays, until somebody changes it here', async () => {
        const questions = [1, 2].map(slot => ({ slot, type: 'shortanswer', html: '' })) as AttemptQuestion[];
        const quiz = { id: 1, coursemodule: 3 } as QuizRecord;
        const send = async (): Promise<QuestionAnswersMap> => {
            let sent: QuestionAnswersMap = {};
            await autoSave.sendPage(quiz, questions, async answers => void (sent = answers));

            return sent;
        };
        const other = screen.querySelector('input')!.cloneNode() as HTMLInputElement;
        other.name = 'q1:2_answer';
        screen.querySelector('form')!.append(other);

        open({ quiz, questions });
        type('reed');
        // Both slots are named, but slot 1 has changed since the page was opened and stays ours.
        // Slot 2 still holds what it held then, so it is left out of what is kept and sent.
        autoSave.leaveToSite([1, 2]);
        expect(await send()).toEqual({ 'q1:1_answer': 'reed' });
        expect(vi.mocked(AddonModQuizOffline.instance.keepTypedAnswers).mock.lastCall?.[2]).toEqual({
            'q1:1_answer': 'reed',
        });
        expect(autoSave.hasUnsavedAnswers).toBe(false);

        // The content of slot 2 now differs from the one remembered when it was left to the site,
        // which brings it back into the next send.
        other.value = 'sedge';
        expect(autoSave.hasUnsavedAnswers).toBe(true);
        expect(await send()).toEqual({ 'q1:1_answer': 'reed', 'q1:2_answer': 'sedge' });
    });

    test('A page that the site has is not kept again while the next one comes, though its files are gone', async () => {
        const question = { slot: 1, type: 'shortanswer', html: '' } as AttemptQuestion;
        const quiz = { id: 1, coursemodule: 3 } as QuizRecord;
        const id = CoreQuestion.getQuestionComponentId(question, quiz.coursemodule);

        CoreFileSession.setFiles(QUIZ_COMPONENT, id, [{ filename: 'photo.jpg' }]);
        open({ quiz, questions: [question] });
        type('reed');
        screen.inert = true;
        await autoSave.sendPage(quiz, [question], async () => undefined);
        // File names are part of what is compared, so without this file the page looks different
        // from the one that was sent, although the text is the same.
        CoreFileSession.clearFiles(QUIZ_COMPONENT, id);
        await vi.advanceTimersByTimeAsync(6000);
        // Somebody looks at another app until the next page is there.
        vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
        document.dispatchEvent(new Event('visibilitychange'));
        window.dispatchEvent(new Event('pagehide'));
        await vi.advanceTimersByTimeAsync(1000);

        // The one entry was made by sendPage itself. Neither the pause, nor hiding the page, nor
        // the pagehide event adds another.
        expect(log).toEqual([[0, 'device', 'reed']]);
    });

    test('A screen that was left saves and says nothing more', async () => {
        open();
        type('reed');
        await vi.advanceTimersByTimeAsync(10_000);
        vi.mocked(AddonModQuiz.instance.saveAttempt).mockRejectedValue(new Error('offline'));
        // Leads from 10 to 65, past the send that is due at 61. It is awaited only after the page
        // is left, so the leaving comes before that send.
        const saving = vi.advanceTimersByTimeAsync(55_000);
        autoSave.leavePage();
        await saving;
        await vi.advanceTimersByTimeAsync(300_000);

        expect(log).toEqual([[1, 'device', 'reed']]);
        expect(errors).toEqual([false]);
    });
});
