import { type QUIZ_ATTEMPT_STATES, QUIZ_NOTIFICATIONS } from '../../../src/core/site-protocol/quiz';
import { quizzes, withDefaults, type Quiz } from '../../content/activities/quiz';
import { notifications } from '../../content/notifications';
import type { User } from '../../content/people';
import type { Site } from '../../site';
import { getModuleFor, isTeacher } from '../access';
import { getModuleId } from '../activities';
import { now } from '../clock';
import { refusal } from '../errors';
import { getMark, getMaxMark, type Slot } from '../questions/slot';
import type { Question } from '../questions/types';
import { beginQuestions, finishQuestions } from '../questions/usage';
import { defineTable } from '../table';
import { updateGrade } from './grades';

export interface Attempt {
    id: number;
    quiz: number;
    user: number;
    /** Counts a person's attempts at the quiz. */
    attempt: number;
    /** The id of its questions. It is in the names of their fields. */
    uniqueid: number;
    currentpage: number;
    state: (typeof QUIZ_ATTEMPT_STATES)[keyof typeof QUIZ_ATTEMPT_STATES];
    /** A teacher's try. */
    preview: boolean;
    timestart: number;
    timefinish: number;
    timemodified: number;
    slots: Slot[];
}

export type ReviewTime = 'during' | 'immediately' | 'open' | 'closed';

export const attempts = defineTable<Attempt>('quiz_attempts');

/** Can still be worked on, or at least handed in. */
export const isOpen = ({ state }: Attempt): boolean => state === 'inprogress' || state === 'overdue';

/** Somebody's attempts at a quiz, the latest last, in the state that the time has brought them to. */
export function getAttempts(site: Site, quizId: number, userId: number): Attempt[] {
    const own = site.rows(attempts).where({ quiz: quizId, user: userId });
    own.forEach(attempt => watchTime(site, attempt));

    return own;
}

/** How long an answer may be on its way after the time is up. */
const DELIVERY_TIME = 60;

/** When an attempt has to end; 0 for never. */
export function getEndTime(quiz: Quiz, { timestart }: Pick<Attempt, 'timestart'>): number {
    const { timelimit, timeclose } = withDefaults(quiz);
    const ends = [...(timelimit ? [timestart + timelimit] : []), ...(timeclose ? [timeclose] : [])];

    return ends.length ? Math.min(...ends) : 0;
}

/**
 * Ends attempts whose time is up. Those that may be made offline wait for their answers instead, which come when the device
 * finds a connection.
 */
function watchTime(site: Site, attempt: Attempt): void {
    const quiz = withDefaults(site.rows(quizzes).get(attempt.quiz));
    const end = getEndTime(quiz, attempt);

    if (!end || quiz.allowofflineattempts || !isOpen(attempt)) {
        return;
    }

    const lateBy = now() - end - DELIVERY_TIME;
    const grace = quiz.overduehandling === 'graceperiod' ? quiz.graceperiod : 0;
    if (lateBy > 0 && lateBy <= grace) {
        attempt.state = 'overdue';
    } else if (lateBy > grace) {
        if (quiz.overduehandling === 'autosubmit') {
            finishAttempt(site, attempt, end);
        } else {
            Object.assign(attempt, { state: 'abandoned', timemodified: now() });
        }
    }
}

export function startAttempt(site: Site, user: User, quiz: Quiz): Attempt {
    const { pages, preferredbehaviour, course } = withDefaults(quiz);
    const rows = site.rows(attempts);
    const former = rows.where({ quiz: quiz.id, user: user.id });
    const time = now();
    const attempt = rows.add({
        quiz: quiz.id,
        user: user.id,
        attempt: (former.at(-1)?.attempt ?? 0) + 1,
        uniqueid: 0,
        currentpage: 0,
        state: 'inprogress',
        preview: isTeacher(site, user, course),
        timestart: time,
        timefinish: 0,
        timemodified: time,
        slots: [],
    });
    // Ids of different things differ, or nobody notices when they are taken for one another.
    attempt.uniqueid = attempt.id + 300;
    attempt.slots = beginQuestions(pages, preferredbehaviour, attempt.id);

    return attempt;
}

/** A question as the teacher wrote it, with nothing mixed or chosen. */
export const getOriginal = (site: Site, { quiz }: Attempt, { slot }: Slot): Question =>
    withDefaults(site.rows(quizzes).get(quiz)).pages.flat()[slot - 1];

/** Takes an attempt as it is. Whatever was kept in passing counts. */
export function finishAttempt(site: Site, attempt: Attempt, time = now()): void {
    finishQuestions(attempt.slots);
    Object.assign(attempt, { state: 'finished', timefinish: time, timemodified: now() });
    updateGrade(site, attempt);
    if (!attempt.preview) {
        confirmAttempt(site, attempt);
    }
}

/** Tells the learner that the answers have arrived. */
function confirmAttempt(site: Site, { id, quiz: quizId, user }: Attempt): void {
    const quiz = site.rows(quizzes).get(quizId);

    site.rows(notifications).add({
        user,
        subject: `Handed in: ${quiz.name}`,
        message: '<p>Your answers have arrived. Thank you!</p>',
        component: 'mod_quiz',
        eventtype: QUIZ_NOTIFICATIONS.CONFIRMATION,
        contexturl: `/mod/quiz/review.php?attempt=${id}&cmid=${getModuleId('quiz', quizId)}`,
        customdata: { courseid: quiz.course, cmid: getModuleId('quiz', quizId) },
        timecreated: now(),
        timeread: 0,
    });
}

/** The marks of an attempt, or null while they aren't known: a teacher still has to read something. */
export function getSumOfMarks({ state, slots }: Attempt): number | null {
    if (state !== 'finished' || slots.some(({ steps }) => steps.at(-1)?.state === 'needsgrading')) {
        return null;
    }

    return slots.reduce((sum, slot) => sum + (getMark(slot) ?? 0), 0);
}

/** The highest marks of all questions. */
export const getHighestSum = (quiz: Quiz): number =>
    withDefaults(quiz)
        .pages.flat()
        .reduce((sum, question) => sum + getMaxMark({ question }), 0);

/** A quiz that somebody may open. */
export function getQuizFor(site: Site, user: User, quizId: number): ReturnType<typeof withDefaults> & Quiz {
    getModuleFor(site, user, getModuleId('quiz', quizId));

    return withDefaults(site.rows(quizzes).get(quizId));
}

/** An attempt that somebody may see: their own, or one of their learners'. */
export function getAttemptFor(
    site: Site,
    user: User,
    attemptId: number,
): { attempt: Attempt; quiz: ReturnType<typeof getQuizFor> } {
    const attempt = site.rows(attempts).get(attemptId);
    const quiz = getQuizFor(site, user, attempt.quiz);

    if (attempt.user !== user.id && !isTeacher(site, user, quiz.course)) {
        throw refusal('notyourattempt', 'This is not your attempt!');
    }
    watchTime(site, attempt);

    return { attempt, quiz };
}

/** Where each page ends: "1,2,0,3,0". */
export function getLayout({ slots }: Attempt): string {
    return slots.map(({ slot, page }, index) => (slots[index + 1]?.page === page ? `${slot}` : `${slot},0`)).join(',');
}
