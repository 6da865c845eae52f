import { ReadingStrategy } from '@core/classes/site/types';
import { CoreAttemptSession } from '@core/features/attempts/classes/session';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type {
    AttemptQuestion,
    QuestionAnswersMap,
    QuestionBehaviourButton,
    QuestionHiddenInput,
} from '@core/features/question/services/types';
import { ignoreErrors } from '@core/utils/promises';
import { QUIZ_COMPONENT } from '../component';
import { AddonModQuiz } from '../services/quiz';
import { AddonModQuizHelper } from '../services/quiz-helper';
import { AddonModQuizOffline } from '../services/quiz-offline';
import { AddonModQuizSync } from '../services/quiz-sync';
import type {
    AttemptAccessInfo,
    QuizAccessInfo,
    QuizAttempt,
    QuizAttemptData,
    QuizPreflightData,
    QuizRecord,
} from '../services/types';

/** From when it is known where the user stands. */
export type OpenedQuiz = PlayedAttempt & Required<Pick<PlayedAttempt, 'quiz'>>;

/** From when there is an attempt to work on. */
export type BegunAttempt = OpenedQuiz & Required<Pick<PlayedAttempt, 'attempt' | 'lastAttempt'>>;

/**
 * An attempt while the learner works on it, and its way to the site. Some attempts are made on the device, and go to the site
 * later: then everything is read and kept there.
 */
export class PlayedAttempt extends CoreAttemptSession {
    quiz?: QuizRecord;
    quizAccessInfo?: QuizAccessInfo;
    attemptAccessInfo?: AttemptAccessInfo;

    /** The user's last one, as it was when the quiz was opened, or the one that is being made. */
    lastAttempt?: QuizAttempt;

    /** The one that is being made. Its `currentpage` is the one on the screen. */
    attempt?: QuizAttempt;

    /** Whether there is none to go on with. */
    newAttempt = false;

    /** Whether the attempt is made on the device. */
    offline = false;

    /** Whether pages can't be seen again. */
    isSequential = false;

    /** @param preflightData What the quiz's rules know already. */
    constructor(
        private readonly courseId: number,
        private readonly cmId: number,
        siteId: string,
        readonly preflightData: QuizPreflightData = {},
    ) {
        super(siteId);
    }

    get readOptions(): ActivityWsOptions {
        return {
            cmId: this.quiz?.coursemodule,
            readingStrategy: this.offline ? ReadingStrategy.PREFER_CACHE : ReadingStrategy.ONLY_NETWORK,
            siteId: this.siteId,
        };
    }

    hasBegun(): this is BegunAttempt {
        return !!this.quiz && !!this.attempt && !!this.lastAttempt;
    }

    /** Finds out where the user stands. From then on nothing of the quiz is sent beside what the learner does. */
    async fetchData(): Promise<OpenedQuiz> {
        const { siteId } = this;
        const quiz = await this.whileOpen(AddonModQuiz.getQuiz(this.courseId, this.cmId, { siteId }));

        this.quiz = quiz;
        await this.begin(QUIZ_COMPONENT, quiz.id, AddonModQuizSync.instance);

        this.isSequential = AddonModQuiz.isNavigationSequential(quiz);
        this.offline =
            AddonModQuiz.isQuizOffline(quiz) ||
            (await this.whileOpen(AddonModQuiz.isLastAttemptOfflineUnfinished(quiz, siteId)));

        const [accessInfo, attempts] = await this.whileOpen(
            Promise.all([
                AddonModQuiz.getQuizAccessInformation(quiz.id, this.readOptions),
                AddonModQuiz.getUserAttempts(quiz.id, this.readOptions),
            ]),
        );
        const lastAttempt = attempts.at(-1);

        this.quizAccessInfo = accessInfo;
        this.lastAttempt =
            lastAttempt &&
            (await this.whileOpen(
                AddonModQuizHelper.setAttemptCalculatedData(quiz, lastAttempt, false, undefined, true, siteId),
            ));
        this.newAttempt = !lastAttempt || AddonModQuiz.isAttemptFinished(lastAttempt.state);

        return Object.assign(this, { quiz });
    }

    /** Begins the attempt, or goes on with the last one, once the quiz's rules agree. */
    async startOrContinueAttempt(this: OpenedQuiz): Promise<QuizAttempt> {
        const { quiz } = this;
        const attempt = await this.whileOpen(
            AddonModQuizHelper.getAndCheckPreflightData(
                quiz,
                this.quizAccessInfo,
                this.preflightData,
                this.newAttempt ? undefined : this.lastAttempt,
                this.offline,
                false,
                'addon.mod_quiz.startattempt',
                this.siteId,
            ),
        );

        if (this.newAttempt) {
            // Also when something fails from here on: the next try goes on with it.
            this.newAttempt = false;
            // Whoever opens the quiz without a connection is told of it.
            const options = { ...this.readOptions, readingStrategy: ReadingStrategy.RENEW };
            void ignoreErrors(AddonModQuiz.getUserAttempts(quiz.id, options));
        }
        this.lastAttempt = attempt;
        this.attemptAccessInfo = await this.whileOpen(
            AddonModQuiz.getAttemptAccessInformation(quiz.id, attempt.id, this.readOptions),
        );
        this.attempt = attempt;

        return attempt;
    }

    /** Asks the site again how long the attempt may take. */
    async readTimes(this: BegunAttempt): Promise<void> {
        const { id, course, coursemodule } = this.quiz;

        [this.quiz, this.attemptAccessInfo] = await this.whileOpen(
            Promise.all([
                AddonModQuiz.getQuiz(course, coursemodule, this.readOptions),
                AddonModQuiz.getAttemptAccessInformation(id, this.attempt.id, this.readOptions),
            ]),
        );
    }

    /**
     * Sends what was typed when the app ended or the connection was lost, so that the pages have it.
     *
     * @returns Sentences for the user about answers that the site could no longer take.
     */
    async sendTypedAnswers(this: BegunAttempt): Promise<string[]> {
        const { quiz, attempt, preflightData, siteId } = this;

        return this.offline
            ? []
            : this.whileOpen(AddonModQuizSync.sendTypedAnswers(quiz, attempt, preflightData, siteId));
    }

    readPage(this: BegunAttempt, page: number, options = this.readOptions): Promise<QuizAttemptData> {
        return this.whileOpen(AddonModQuiz.getAttemptData(this.attempt.id, page, this.preflightData, options));
    }

    /** All questions of the attempt, with their states. */
    async readSummary(this: BegunAttempt): Promise<AttemptQuestion[]> {
        const options = { ...this.readOptions, loadLocal: this.offline };
        const questions = await this.whileOpen(
            AddonModQuiz.getAttemptSummary(this.attempt.id, this.preflightData, options),
        );

        for (const question of questions) {
            question.stateClass = CoreQuestionHelper.getQuestionStateClass(question.state ?? '');
        }

        return questions;
    }

    /** What the site wants to see of each question on the current page with its next answer, by slot. */
    async readSequenceChecks(this: BegunAttempt): Promise<Record<number, QuestionHiddenInput>> {
        const { id, currentpage = 0 } = this.attempt;
        const options = { ...this.readOptions, readingStrategy: ReadingStrategy.ONLY_NETWORK };
        const { questions } = await AddonModQuiz.getAttemptData(id, currentpage, this.preflightData, options);

        return Object.fromEntries(
            questions.flatMap(({ slot, html }) => {
                const check = CoreQuestionHelper.getQuestionSequenceCheckFromHtml(html);

                return check ? [[slot, check]] : [];
            }),
        );
    }

    /** Resolves with nothing when the site doesn't list it any more. */
    async refreshAttempt(this: BegunAttempt): Promise<QuizAttempt | undefined> {
        const { attempt, quiz } = this;
        const attempts = await AddonModQuiz.getUserAttempts(quiz.id, this.readOptions);
        const found = attempts.find(({ id }) => id === attempt.id);
        if (found) {
            this.attempt = { ...found, currentpage: attempt.currentpage };
        }

        return found;
    }

    /**
     * Hands over the answers of a page.
     *
     * @param questions Those on the page.
     * @param typed As they stand in its form.
     */
    async processAttempt(
        this: BegunAttempt,
        questions: AttemptQuestion[],
        typed: QuestionAnswersMap,
        userFinish: boolean,
        timeUp: boolean,
    ): Promise<void> {
        const answers = await this.prepareAnswers(questions, typed, this.offline);

        await this.process(answers, userFinish, timeUp);
    }

    /** Does what a button of a question is for. Only the site can. */
    async processButton(
        this: BegunAttempt,
        questions: AttemptQuestion[],
        typed: QuestionAnswersMap,
        { name, value }: QuestionBehaviourButton,
    ): Promise<void> {
        const { attempt, offline, preflightData, siteId } = this;
        if (offline) {
            // The app may end meanwhile. Kept apart from the attempt, they would be sent before the ones that followed.
            await ignoreErrors(this.processAttempt(questions, { ...typed }, false, false));
        }

        const answers = await this.prepareAnswers(questions, typed, false);
        const pressed = { ...answers, [name]: value };
        if (!offline) {
            return this.process(pressed, false, false);
        }

        await ignoreErrors(AddonModQuizOffline.beginSending(attempt.id, answers, siteId));
        await AddonModQuiz.processAttemptOnline(attempt.id, pressed, preflightData, false, false, siteId);
        await ignoreErrors(AddonModQuizOffline.endSending(attempt.id, siteId));
    }

    /** The site has this page for once, also of an attempt that is made on the device. */
    async leaveToSite(this: BegunAttempt, questions: AttemptQuestion[]): Promise<void> {
        if (this.offline) {
            await Promise.all(
                questions.map(({ slot }) =>
                    AddonModQuizOffline.removeQuestionAndAnswers(this.attempt.id, slot, this.siteId),
                ),
            );
        }
    }

    private prepareAnswers(
        this: BegunAttempt,
        questions: AttemptQuestion[],
        typed: QuestionAnswersMap,
        offline: boolean,
    ): Promise<QuestionAnswersMap> {
        const { coursemodule } = this.quiz;

        return CoreQuestionHelper.prepareAnswers(questions, typed, offline, QUIZ_COMPONENT, coursemodule, this.siteId);
    }

    private process(
        this: BegunAttempt,
        answers: QuestionAnswersMap,
        userFinish: boolean,
        timeUp: boolean,
    ): Promise<void> {
        const { quiz, attempt, preflightData, offline, siteId } = this;

        return AddonModQuiz.processAttempt(quiz, attempt, answers, preflightData, userFinish, timeUp, offline, siteId);
    }
}
