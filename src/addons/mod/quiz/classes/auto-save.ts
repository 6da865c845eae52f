import { CoreAttemptAutoSave, type SavedPage } from '@core/features/attempts/classes/auto-save';
import { CoreConnectionNotice } from '@core/features/attempts/components/connection-notice/connection-notice';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { QUESTION_OUT_OF_SEQUENCE } from '@core/site-protocol/question';
import { promiseWorks } from '@core/utils/promises';
import { QUIZ_COMPONENT } from '../component';
import { AddonModQuiz } from '../services/quiz';
import { AddonModQuizOffline } from '../services/quiz-offline';
import type { QuizAttempt, QuizPreflightData, QuizRecord } from '../services/types';
import { PageAnswers } from './page-answers';

/** The page of a quiz that is on the screen. */
export interface AnsweredPage extends SavedPage {
    quiz: QuizRecord;
    attempt: QuizAttempt;
    preflightData: QuizPreflightData;
    questions: AttemptQuestion[];

    /** Gives the questions the sequence checks that the site has now. */
    fixSequenceChecks(): Promise<void>;
}

/** Saves the answers to questions while the learner works. */
export class AddonModQuizAutoSave extends CoreAttemptAutoSave<AnsweredPage, PageAnswers> {
    /**
     * Questions that got an answer on another device since the page was read, by slot, and what stands here. The site keeps its
     * answer until somebody changes this one.
     */
    private answeredElsewhere: ReadonlyMap<number, string> = new Map();

    constructor(
        element: HTMLElement,
        private readonly formName: string,
        buttonSelector: string,
        private readonly siteId: string,
    ) {
        super(
            element,
            new CoreConnectionNotice(buttonSelector, isKept => `addon.mod_quiz.connectionerror${isKept ? '' : 'full'}`),
        );
    }

    getForm(): HTMLFormElement | null {
        return this.element.querySelector<HTMLFormElement>(`form[name="${this.formName}"]`);
    }

    getAnswers(): QuestionAnswersMap {
        return CoreQuestionHelper.getAnswersFromForm(this.getForm());
    }

    /** Lets the screen send the page by itself. Nothing older is kept or sent beside it. */
    sendPage(
        quiz: QuizRecord,
        questions: AttemptQuestion[],
        send: (answers: QuestionAnswersMap) => Promise<void>,
    ): Promise<void> {
        return this.sendAlone(
            () => this.read({ quiz, questions }),
            ({ fields }) => send({ ...fields }),
        );
    }

    override leavePage(): void {
        super.leavePage();
        this.answeredElsewhere = new Map();
    }

    /** @param slots Those of questions on which the site has newer answers than the page. */
    leaveToSite(slots: readonly number[]): void {
        const { page, previousAnswers } = this;
        if (!page || !previousAnswers) {
            return;
        }

        this.answeredElsewhere = new Map([
            ...this.answeredElsewhere,
            ...this.read(page).findSame(slots, previousAnswers),
        ]);
        this.previousAnswers = previousAnswers.without(this.answeredElsewhere);
        this.keptAnswers = this.keptAnswers?.without(this.answeredElsewhere);
    }

    protected override read({ quiz, questions }: Pick<AnsweredPage, 'quiz' | 'questions'>): PageAnswers {
        return PageAnswers.read(this.getForm(), quiz, questions).without(this.answeredElsewhere);
    }

    protected override async store(page: AnsweredPage, answers: PageAnswers): Promise<void> {
        const { quiz, attempt, preflightData, offline } = page;
        // What the site has already isn't ours to send later: it may have changed on another device by then.
        const waiting = offline ? answers : answers.getChanges(this.previousAnswers);
        const prepared = await this.prepare(page, waiting, true);

        if (offline) {
            await AddonModQuiz.saveAttempt(quiz, attempt, prepared, preflightData, true, this.siteId);
        } else {
            await AddonModQuizOffline.keepTypedAnswers(quiz, attempt, prepared, undefined, this.siteId);
        }
    }

    protected override async send(
        page: AnsweredPage,
        answers: PageAnswers,
        isNewest: () => Promise<boolean>,
    ): Promise<void> {
        const { quiz, attempt, preflightData } = page;
        const save = async (current: PageAnswers): Promise<void> => {
            const prepared = await this.prepare(page, current, false);

            if (await isNewest()) {
                await AddonModQuiz.saveAttempt(quiz, attempt, prepared, preflightData, false, this.siteId);
            }
        };

        try {
            await save(answers);
        } catch (error) {
            if (this.page !== page || !isOutOfSequence(error) || !(await promiseWorks(page.fixSequenceChecks()))) {
                throw error;
            }
            await save(this.read(page));
        }
    }

    protected override tellKeepingFailed(error: unknown): void {
        void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_quiz.errorsaveattempt', true);
    }

    private prepare(
        { quiz, questions }: AnsweredPage,
        answers: PageAnswers,
        offline: boolean,
    ): Promise<QuestionAnswersMap> {
        return CoreQuestionHelper.prepareAnswers(
            questions.filter(question => answers.has(question)),
            { ...answers.fields },
            offline,
            QUIZ_COMPONENT,
            quiz.coursemodule,
            this.siteId,
        );
    }
}

export function isOutOfSequence(error: unknown): boolean {
    return (error as { errorcode?: string } | undefined)?.errorcode === QUESTION_OUT_OF_SEQUENCE;
}
