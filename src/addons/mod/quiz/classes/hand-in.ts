import { QUIZ_ATTEMPT_STATES } from '@core/site-protocol/quiz';
import { ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { AddonModQuiz } from '../services/quiz';
import { AddonModQuizOffline } from '../services/quiz-offline';
import type { QuizAttempt, QuizRecord } from '../services/types';

/** What came of handing in an attempt. */
export enum HandInOutcome {
    /** The site has it. */
    DONE,

    /** It waits on the device, and the learner has no more to do. */
    KEPT,

    /** The time is up, and the learner must still hand it in. */
    OVERDUE,

    /** By the site's clock there is time left. */
    OPEN,
}

export interface HandIn {
    quiz: QuizRecord;
    attempt: QuizAttempt;

    /** Whether the attempt is made on the device. */
    offline: boolean;
    isTimeUp: boolean;
    siteId: string;

    /** Sends the last answers. */
    send(): Promise<void>;

    /** Reads the attempt from the site. */
    refresh(): Promise<QuizAttempt | undefined>;
}

/** Hands in an attempt. Rejects when that has to be done again. */
export async function handIn(work: HandIn): Promise<HandInOutcome> {
    const { offline, isTimeUp, send, refresh } = work;

    try {
        await send();
    } catch (error) {
        if (offline) {
            throw error;
        }
        if (!isRefusedBySite(error) && (await isKept(work))) {
            return HandInOutcome.KEPT;
        }

        // It may have arrived before, and only the reply got lost.
        const attempt = await ignoreErrors(refresh());
        if (!AddonModQuiz.isAttemptFinished(attempt?.state)) {
            throw error;
        }

        return HandInOutcome.DONE;
    }

    if (offline) {
        return HandInOutcome.KEPT;
    }

    const attempt = isTimeUp ? await ignoreErrors(refresh()) : undefined;
    switch (attempt?.state) {
        case QUIZ_ATTEMPT_STATES.OVERDUE:
            return HandInOutcome.OVERDUE;
        case QUIZ_ATTEMPT_STATES.IN_PROGRESS:
            return HandInOutcome.OPEN;
        default:
            return HandInOutcome.DONE;
    }
}

/** Whether the device has it, and hands it in when it can. */
async function isKept({ quiz, attempt, siteId }: HandIn): Promise<boolean> {
    const rows = await ignoreErrors(AddonModQuizOffline.getTypedAnswers(quiz.id, siteId), []);

    return rows.some(({ attemptid, finish }) => attemptid === attempt.id && !!finish);
}
