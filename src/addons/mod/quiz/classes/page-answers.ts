import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreFileSession } from '@core/services/file-session';
import { CoreUtils } from '@core/services/utils/utils';
import { QUIZ_COMPONENT } from '../component';
import type { QuizRecord } from '../services/types';

/** What stands on a page of an attempt at one moment. */
export class PageAnswers {
    private constructor(
        /** The fields as the form holds them. */
        readonly fields: QuestionAnswersMap,
        private readonly content: string,
    ) {}

    static read(
        form: HTMLFormElement | null | undefined,
        quiz: QuizRecord,
        questions: readonly AttemptQuestion[],
    ): PageAnswers {
        const fields = CoreQuestionHelper.getAnswersFromForm(form);
        // Sequence checks change by themselves.
        const typed = Object.entries(fields).filter(
            ([name]) => !CoreQuestion.removeQuestionPrefix(name).startsWith(':'),
        );
        const files = questions.map(question =>
            CoreFileSession.getFiles(
                QUIZ_COMPONENT,
                CoreQuestion.getQuestionComponentId(question, quiz.coursemodule),
            ).map(file => (CoreUtils.isFileEntry(file) ? file.name : file.filename)),
        );

        return new PageAnswers(fields, JSON.stringify([typed, files]));
    }

    equals(other?: PageAnswers): boolean {
        return this.content === other?.content;
    }
}
