/*
 * Measures a quiz page with 60 questions: the time that showing takes for each question, and how
 * long the page stands still while answers are kept and sent. An attempt is taken up or begun, and
 * its first page is read once. `open` then shows as many of these questions as it is told, within
 * a form, and resolves when they can be answered. For saving, the fields are filled by script, and
 * the auto-save is called directly instead of waiting for its own checks.
 */
import { Component, Input } from '@angular/core';
import { AddonModQuizAutoSave } from '../src/addons/mod/quiz/classes/auto-save';
import { AddonModQuizQuestionComponent } from '../src/addons/mod/quiz/components/question/question';
import { QUIZ_COMPONENT } from '../src/addons/mod/quiz/component';
import { AddonModQuiz } from '../src/addons/mod/quiz/services/quiz';
import type { QuizAttempt, QuizRecord } from '../src/addons/mod/quiz/services/types';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion } from '@core/features/question/services/types';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { signIn } from './kit/account';
import { type Benchmark, compare, findLongestBlock, findMedian } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

const COURSE = 3;

/** The demo site's quiz with 60 questions on a page. */
const SIXTY_CLOUDS = 14;

/**
 * Holds no more of the quiz player than the questions and a form around them. The auto-save is
 * given the form's name, so "answers" has to be the same in both places.
 */
@Component({
    selector: 'bench-quiz-page',
    imports: [AddonModQuizQuestionComponent],
    template: `
        <form name="answers">
            @for (question of questions; track question) {
                <addon-mod-quiz-question [question]="question" [quiz]="quiz" [attempt]="attempt" />
            }
        </form>
    `,
})
class PageComponent {
    @Input() quiz!: QuizRecord;
    @Input() attempt!: QuizAttempt;
    @Input() questions: AttemptQuestion[] = [];
}

interface Page {
    quiz: QuizRecord;
    attempt: QuizAttempt;
    questions: AttemptQuestion[];
}

async function readPage(): Promise<Page> {
    await signIn();
    // Support for the question types may not be there yet right after signing in, so this asks
    // once a frame until multiple choice is known.
    while (!CoreQuestionDelegate.isQuestionSupported('multichoice')) {
        await nextFrame();
    }

    const quiz = await AddonModQuiz.getQuizById(COURSE, SIXTY_CLOUDS);
    // Another row has begun one.
    const [begun] = await AddonModQuiz.getUserAttempts(quiz.id, { status: 'unfinished' });
    // With no unfinished attempt, the list is empty and `begun` is undefined; only then is a new
    // attempt started.
    const { id } = begun ?? (await AddonModQuiz.startAttempt(quiz.id, {}));

    // Page 0 is the first of the attempt. Its attempt and questions are put next to the quiz,
    // which makes up the whole `Page`.
    return { quiz, ...(await AddonModQuiz.getAttemptData(id, 0, {})) };
}

/** Shows the first questions of the page, and resolves when all can be answered. */
async function open({ quiz, attempt, questions }: Page, count: number): Promise<ReturnType<typeof show>> {
    // The questions are copied deeply, because the same `Page` is opened again in later rounds and
    // must not carry over what the components changed in it.
    const shown = show(PageComponent, { quiz, attempt, questions: structuredClone(questions.slice(0, count)) });

    // Three waits follow each other: for the elements of all questions, for their directives to be
    // ready, and for their fields.
    while (shown.element.querySelectorAll('core-question').length < count) {
        await nextFrame();
    }
    await CoreDirectivesRegistry.waitDirectivesReady(shown.element, 'core-question');
    // Hidden inputs are left out, as nobody can answer with them.
    while (shown.element.querySelectorAll('core-question :is(input, select):not([type=hidden])').length < count) {
        await nextFrame();
    }

    return shown;
}

const benchmarks: Benchmark[] = [
    {
        name: 'Showing a page of a quiz, time a question: 60 questions / 5',
        limit: 1.2,
        async measure() {
            const all = await readPage();
            const openAndClose = async (count: number): Promise<void> => (await open(all, count)).remove();
            const ratio = await compare(
                () => openAndClose(60),
                () => openAndClose(5),
            );

            // 60 questions are 12 times as many as 5, so an equal time for each question gives 12
            // / 12 = 1. If the long page took 15 times as long, the result would be 1.25, which is
            // above the limit.
            return ratio / 12;
        },
    },
    {
        name: 'Saving the answers to 60 questions: longest time that the page stands still / 50 ms',
        limit: 1,
        async measure() {
            const { quiz, attempt, questions } = await readPage();
            const site = await signIn();
            const { element, remove } = await open({ quiz, attempt, questions }, 60);
            const autoSave = new AddonModQuizAutoSave(element, 'answers', '', site.getId());
            // Takes only inputs without a type attribute, which are text fields; radio buttons and
            // checkboxes keep their state.
            const fields = element.querySelectorAll<HTMLInputElement>('input:not([type])');
            let round = 0;

            // The long period leaves the saving to the calls below, with few checks of its own in
            // between.
            autoSave.startCheckChangesProcess({
                quiz,
                attempt,
                questions,
                preflightData: {},
                offline: false,
                period: 60_000,
                // No sequence checks are corrected here; the callback resolves at once.
                fixSequenceChecks: async () => undefined,
            });
            const longest = await findMedian(() => {
                round++;
                // Each round types another text, so that there is a change to save. It happens
                // before the measuring begins, so filling the fields does not count.
                fields.forEach(field => (field.value = `answer ${round}`));

                // The answers are first kept and then sent. `sendPage` passes what was typed to
                // the callback, which turns it into answers for the site and saves them to the
                // attempt.
                return findLongestBlock(async () => {
                    await autoSave.keepNow();
                    await autoSave.sendPage(quiz, questions, async typed => {
                        const answers = await CoreQuestionHelper.prepareAnswers(
                            questions,
                            typed,
                            false,
                            QUIZ_COMPONENT,
                            quiz.coursemodule,
                        );
                        await AddonModQuiz.saveAttempt(quiz, attempt, answers, {});
                    });
                });
            });
            // The auto-save ends before the form that it watches is removed.
            autoSave.leavePage();
            remove();

            return longest / 50;
        },
    },
];

export default benchmarks;
