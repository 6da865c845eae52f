import type { AttemptQuestion } from '@core/features/question/services/types';
import { QUESTION_STATES } from '@core/site-protocol/question';
import { QUIZ_ATTEMPT_STATES } from '@core/site-protocol/quiz';
import { AddonModQuiz } from '../services/quiz';
import type { QuizAttempt, QuizRecord } from '../services/types';

/** What the learner sees before an attempt is handed in. */
export interface AttemptSummary {
    questions: AttemptQuestion[];
    unansweredCount: number;

    /** Whether the answers can still be changed. */
    canReturn: boolean;

    /** Why the attempt can't be handed in. */
    preventSubmitMessages: string[];
    dueDateWarning?: string;
}

export function summarize(quiz: QuizRecord, attempt: QuizAttempt, questions: AttemptQuestion[]): AttemptSummary {
    return {
        questions,
        unansweredCount: questions.filter(isUnanswered).length,
        canReturn: attempt.state === QUIZ_ATTEMPT_STATES.IN_PROGRESS && !attempt.finishedOffline,
        preventSubmitMessages: AddonModQuiz.getPreventSubmitMessages(questions),
        dueDateWarning: AddonModQuiz.getAttemptDueDateWarning(quiz, attempt),
    };
}

/** Descriptions have no number, and nothing to answer. */
function isUnanswered({ number, state }: AttemptQuestion): boolean {
    return !!number && (state === QUESTION_STATES.TODO || state === QUESTION_STATES.INVALID);
}
