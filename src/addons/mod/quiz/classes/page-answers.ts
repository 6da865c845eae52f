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

        /** What the learner has entered, by the slots of the questions. */
        private readonly contents: ReadonlyMap<number, string>,
    ) {}

    static read(
        form: HTMLFormElement | null | undefined,
        quiz: QuizRecord,
        questions: readonly AttemptQuestion[],
    ): PageAnswers {
        const fields = CoreQuestionHelper.getAnswersFromForm(form);
        const entered = new Map<number, unknown[]>(
            questions.map(question => [question.slot, getFiles(quiz, question)]),
        );

        for (const [name, value] of Object.entries(fields)) {
            // Sequence checks change by themselves.
            if (!CoreQuestion.removeQuestionPrefix(name).startsWith(':')) {
                entered.get(CoreQuestion.getQuestionSlotFromName(name))?.push([name, value]);
            }
        }

        return new PageAnswers(
            fields,
            new Map([...entered].map(([slot, values]) => [slot, JSON.stringify(values)] as const)),
        );
    }

    equals(other?: PageAnswers): boolean {
        return (
            this.contents.size === other?.contents.size &&
            [...this.contents].every(([slot, content]) => other.contents.get(slot) === content)
        );
    }

    /** The questions among the given ones for which both hold the same. */
    findSame(slots: readonly number[], other?: PageAnswers): Map<number, string> {
        return new Map(
            [...this.contents].filter(
                ([slot, content]) => slots.includes(slot) && other?.contents.get(slot) === content,
            ),
        );
    }

    /** Only the questions that held something else then. */
    getChanges(since?: PageAnswers): PageAnswers {
        return since ? this.without(since.contents) : this;
    }

    has({ slot }: AttemptQuestion): boolean {
        return this.contents.has(slot);
    }

    /** Leaves out the questions that still hold what is given. */
    without(contents: ReadonlyMap<number, string>): PageAnswers {
        const isLeft = (slot: number): boolean => !contents.has(slot) || contents.get(slot) !== this.contents.get(slot);

        return new PageAnswers(
            Object.fromEntries(
                Object.entries(this.fields).filter(([name]) => isLeft(CoreQuestion.getQuestionSlotFromName(name))),
            ),
            new Map([...this.contents].filter(([slot]) => isLeft(slot))),
        );
    }
}

function getFiles({ coursemodule }: QuizRecord, question: AttemptQuestion): (string | undefined)[] {
    const id = CoreQuestion.getQuestionComponentId(question, coursemodule);

    return CoreFileSession.getFiles(QUIZ_COMPONENT, id).map(file =>
        CoreUtils.isFileEntry(file) ? file.name : file.filename,
    );
}
