/*
 * Decides what may be seen of a quiz attempt. The attempt's state and the clock select one of four
 * review times, the quiz's settings for that time are laid over a set that shows everything, and
 * previews skip those settings.
 */
import { QUIZ_MARK_LEVELS } from '../../../src/core/site-protocol/quiz';
import { withDefaults, type Quiz } from '../../content/activities/quiz';
import { now } from '../clock';
import type { ReviewOptions } from '../questions/render';
import type { Attempt, ReviewTime } from './attempts';

/** What learners see of an attempt. */
export type ReviewSettings = Partial<ReviewOptions & { attempt: boolean; overallfeedback: boolean }>;

/** How long "immediately after the attempt" lasts. */
const IMMEDIATELY = 120;

/**
 * Serves as the base for quizzes too: a quiz names just what differs, and whatever it doesn't
 * mention stays visible.
 */
const ALL: Required<ReviewSettings> = {
    attempt: true,
    correctness: true,
    marks: QUIZ_MARK_LEVELS.MARK_AND_MAX,
    specificfeedback: true,
    generalfeedback: true,
    rightanswer: true,
    overallfeedback: true,
};

export function getReviewOptions(quiz: Quiz, attempt?: Attempt): Required<ReviewSettings> {
    const settings = withDefaults(quiz).review[getReviewTime(quiz, attempt)];

    // Teachers see all of their own tries.
    return attempt?.preview ? ALL : { ...ALL, ...settings };
}

export const showsMarks = ({ marks }: Pick<ReviewOptions, 'marks'>): boolean => marks >= QUIZ_MARK_LEVELS.MARK_AND_MAX;

/**
 * The order matters, as the first match wins. An attempt finished at 1000 is "immediately" up to
 * 1119, even if the quiz has closed meanwhile; from 1120 the closing time decides. A timeclose of
 * 0 means that the quiz doesn't close, and at the very moment of closing it is still open. Without
 * an attempt, only "closed" and "open" are possible.
 */
function getReviewTime(quiz: Quiz, attempt?: Attempt): ReviewTime {
    const { timeclose } = withDefaults(quiz);

    if (attempt && attempt.state !== 'finished') {
        return 'during';
    }
    if (attempt && now() < attempt.timefinish + IMMEDIATELY) {
        return 'immediately';
    }

    return timeclose && timeclose < now() ? 'closed' : 'open';
}
