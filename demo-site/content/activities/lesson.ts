import { type Activity, defineActivityType, describeOpening } from '../../kit/activities';
import { defineTable } from '../../kit/table';

/** A path through pages that depends on each answer. */
export interface Lesson extends Activity {
    pages: LessonPage[];
    available?: number;
    deadline?: number;
    password?: string;
    /** Seconds. */
    timelimit?: number;
    /** People take it once only. */
    once?: boolean;
    /** Tries at each question; any number unless given. */
    maxattempts?: number;
    minquestions?: number;
    /** Answers have points of their own. */
    custom?: boolean;
    /** Nothing of it goes into the gradebook. */
    practice?: boolean;
    /** Who was wrong may try again at once. */
    review?: boolean;
    /** Learners may look at a finished attempt. */
    modattempts?: boolean;
    /** Says whether an answer was right where the teacher has written nothing. */
    feedback?: boolean;
    ongoing?: boolean;
    progressbar?: boolean;
    /** Shows the list of pages. */
    displayleft?: boolean;
    /** Can't be played without the site. */
    onlineonly?: boolean;
    /** HTML: what to do next. */
    activitylink?: string;
}

export interface LessonPage {
    kind: PageKind;
    title: string;
    /** HTML */
    contents?: string;
    answers?: LessonAnswer[];
    /** Several choices are right, or the answers are regular expressions. */
    option?: boolean;
}

export type PageKind =
    | 'content'
    | 'endofbranch'
    | 'cluster'
    | 'endofcluster'
    | 'truefalse'
    | 'multichoice'
    | 'shortanswer'
    | 'numerical'
    | 'matching'
    | 'essay';

export interface LessonAnswer {
    text: string;
    response?: string;
    /** The number of a page, counted from 1, or one of the site's jumps. Stays on the page unless given. */
    to?: number;
    score?: number;
}

interface LessonRecord {
    id: number;
    lesson: number;
    user: number;
    /** The number of the attempt, from 0. */
    retry: number;
}

/** An answer to a question. */
export interface LessonAttempt extends LessonRecord {
    page: number;
    answerid: number;
    correct: boolean;
    useranswer: string;
    timeseen: number;
    /** Where it has led. */
    nextpageid?: number;
}

/** A text that somebody has seen, and where they went from there. */
export interface LessonView extends LessonRecord {
    page: number;
    nextpageid: number;
    timeseen: number;
}

export interface LessonTimer extends LessonRecord {
    starttime: number;
    lessontime: number;
    completed: boolean;
}

/** The result of a finished attempt, in percent. */
export interface LessonGrade extends LessonRecord {
    grade: number;
    completed: number;
}

/** What people have done before the demo begins. */
interface PlayedAttempt {
    attempts: Omit<LessonAttempt, 'id'>[];
    views: Omit<LessonView, 'id'>[];
    timer: Omit<LessonTimer, 'id'>;
    grade: Omit<LessonGrade, 'id'>;
}

const played: (() => PlayedAttempt)[] = [];

export const addPlayedLesson = (source: () => PlayedAttempt): void => void played.push(source);

const withIds = <Row>(rows: Row[]): (Row & { id: number })[] => rows.map((row, index) => ({ ...row, id: index + 1 }));

export const lessonAttempts = defineTable<LessonAttempt>('lesson_attempts', () =>
    withIds(played.flatMap(source => source().attempts)),
);
export const lessonViews = defineTable<LessonView>('lesson_branch', () =>
    withIds(played.flatMap(source => source().views)),
);
export const lessonTimers = defineTable<LessonTimer>('lesson_timer', () =>
    withIds(played.map(source => source().timer)),
);
export const lessonGrades = defineTable<LessonGrade>('lesson_grades', () =>
    withIds(played.map(source => source().grade)),
);

export const lessons = defineActivityType<Lesson>('lesson', {
    plural: 'Lessons',
    completionRule: (_rule, lesson, user, site) => ({
        done: !!site.rows(lessonGrades).first({ lesson: lesson.id, user: user.id }),
        description: 'Go through the activity to the end',
    }),
    dates: ({ available, deadline }) => describeOpening(['available', available], ['deadline', deadline]),
    updates: ({ id }, user, since, site) => {
        const own = { lesson: id, user: user.id };
        const changes = {
            questionattempts: site.rows(lessonAttempts).where(own),
            pagesviewed: site.rows(lessonViews).where(own),
            grades: site
                .rows(lessonGrades)
                .where(own)
                .map(({ id: itemId, completed }) => ({ id: itemId, timeseen: completed })),
        };

        return Object.entries(changes).flatMap(([name, rows]) => {
            const itemids = rows.filter(({ timeseen }) => timeseen > since).map(row => row.id);

            return itemids.length ? [{ name, itemids }] : [];
        });
    },
});
