import { QUIZ_GRADE_METHODS, type QUIZ_NAVIGATION_METHODS } from '../../../src/core/site-protocol/quiz';
import { defineChange } from '../changes';
import { type Activity, defineActivityType, describeOpening } from '../../kit/activities';
import { now } from '../../kit/clock';
import type { BehaviourName } from '../../kit/questions/question';
import type { Question } from '../../kit/questions/types';
import { getLastStep } from '../../kit/questions/slot';
import { gradeByHand } from '../../kit/questions/usage';
import { attempts, getAttempts, type ReviewTime } from '../../kit/quizzes/attempts';
import { updateGrade } from '../../kit/quizzes/grades';
import type { ReviewSettings } from '../../kit/quizzes/review';

export interface Quiz extends Activity {
    /** The questions, page by page. */
    pages?: Question[][];
    timeopen?: number;
    timeclose?: number;
    /** Seconds that an attempt may take. */
    timelimit?: number;
    /** What happens to attempts whose time is up: sent as they are, open for a while to be sent, or lost. */
    overduehandling?: 'autosubmit' | 'graceperiod' | 'autoabandon';
    graceperiod?: number;
    preferredbehaviour?: BehaviourName;
    /** How many attempts everybody has; 0 for any number. */
    attempts?: number;
    /** One of `QUIZ_GRADE_METHODS`. */
    grademethod?: number;
    /** Questions that are done can be asked for again, with other numbers or in another order. */
    canredoquestions?: boolean;
    decimalpoints?: number;
    /** -1: like the grade. */
    questiondecimalpoints?: number;
    navmethod?: (typeof QUIZ_NAVIGATION_METHODS)[keyof typeof QUIZ_NAVIGATION_METHODS];
    password?: string;
    /** Rules of plug-ins, such as "quizaccess_honour". */
    rules?: string[];
    /** Seconds to wait before the next attempt. */
    delay?: number;
    allowofflineattempts?: boolean;
    /** Seconds between two savings of what is being written; 0 for none. */
    autosaveperiod?: number;
    /** What learners see of their attempts, and when. All of it unless given. */
    review?: Partial<Record<ReviewTime, ReviewSettings>>;
    /** Said to those whose grade reaches a part of the highest one, the best first. */
    overallfeedback?: { from: number; text: string }[];
}

export const quizzes = defineActivityType<Quiz>('quiz', {
    plural: 'Quizzes',
    completionRule: (rule, quiz, user, site) => {
        const finished = getAttempts(site, quiz.id, user.id).filter(({ state }) => state === 'finished');
        const wanted = Number((quiz.completion as Record<string, number>)[rule]);

        return { done: finished.length >= wanted, description: `Make attempts: ${wanted}` };
    },
    dates: ({ timeopen, timeclose }) => describeOpening(['timeopen', timeopen], ['timeclose', timeclose]),
    updates: ({ id }, user, since, site) => {
        const changed = getAttempts(site, id, user.id).filter(({ timemodified }) => timemodified > since);

        return changed.length ? [{ name: 'attempts', itemids: changed.map(attempt => attempt.id) }] : [];
    },
});

/** What a quiz has unless its teacher says otherwise. */
export const withDefaults = (quiz: Quiz) => ({
    pages: [],
    timeopen: 0,
    timeclose: 0,
    timelimit: 0,
    overduehandling: 'autosubmit' as const,
    graceperiod: 0,
    preferredbehaviour: 'deferredfeedback' as const,
    attempts: 0,
    grademethod: QUIZ_GRADE_METHODS.HIGHEST as number,
    canredoquestions: false,
    decimalpoints: 2,
    questiondecimalpoints: -1,
    navmethod: 'free' as const,
    password: '',
    delay: 0,
    allowofflineattempts: false,
    autosaveperiod: 60,
    review: {},
    overallfeedback: [],
    grade: 0,
    ...quiz,
});

/** The teacher reads what waits for a mark. */
defineChange(site => {
    for (const attempt of site.rows(attempts).where({ state: 'finished' })) {
        const waiting = attempt.slots.filter(slot => getLastStep(slot).state === 'needsgrading');

        waiting.forEach(slot => gradeByHand(slot, 0.75, '<p>Well observed. What did the wind do?</p>'));
        if (waiting.length) {
            attempt.timemodified = now();
            updateGrade(site, attempt);
        }
    }
});
