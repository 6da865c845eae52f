/*
 * Keeps account of attempts at a lesson, from the question who may play to the grade at the end.
 * An attempt's number is the count of grade rows that a user has, and answers and views are looked
 * up under it. finishAttempt closes the running timer and adds such a row, so whatever follows
 * belongs to the next attempt. Scoring and finishing check no access; requireAccess and
 * requireReports are for callers to run before.
 */
import { LESSON_ACCESS_REASONS, LESSON_PAGE_ENDOFBRANCH } from '../../../src/core/site-protocol/lesson';
import {
    type Lesson,
    type LessonAttempt,
    lessonAttempts,
    lessonGrades,
    lessons,
    type LessonTimer,
    lessonTimers,
    lessonViews,
} from '../../content/activities/lesson';
import { grades } from '../../content/grades';
import type { User } from '../../content/people';
import type { Site } from '../../site';
import { getModuleFor, isTeacher } from '../access';
import { getModuleId } from '../activities';
import type { Call } from '../call';
import { now } from '../clock';
import { noPermission, refusal } from '../errors';
import { findPage, getAnswerId, getPageId, isQuestion, PAGE_KINDS, type Walker } from './pages';

/** A lesson that the caller may open. */
export function getLessonFor({ site, user }: Call, lessonId: number): Lesson {
    // Called for its check alone; the lesson itself comes from its own table.
    getModuleFor(site, user, getModuleId('lesson', lessonId));

    return site.rows(lessons).get(lessonId);
}

/** The number of the attempt that somebody makes: so many have come to their end. */
export const getRetry = (site: Site, { id }: Lesson, user: number): number =>
    site.rows(lessonGrades).where({ lesson: id, user }).length;

/**
 * Gathers every reason that holds, not just the first, and an empty list means that the lesson may
 * be played. Teachers are held up by none. A time of 0 sets no limit, and a first attempt has
 * number 0, so a lesson for one attempt lets it through.
 */
export function getReasons({ site, user }: Call, lesson: Lesson): { reason: string; message: string }[] {
    const { available = 0, deadline = 0, once, password } = lesson;
    if (isTeacher(site, user, lesson.course)) {
        return [];
    }

    return [
        ...(available > now()
            ? [{ reason: LESSON_ACCESS_REASONS.NOT_YET_OPEN, message: 'This lesson opens later.' }]
            : []),
        ...(deadline && deadline < now()
            ? [{ reason: LESSON_ACCESS_REASONS.CLOSED, message: 'This lesson is <b>closed</b>.' }]
            : []),
        ...(password
            ? [{ reason: LESSON_ACCESS_REASONS.PASSWORD, message: 'This is a password protected lesson.' }]
            : []),
        ...(once && getRetry(site, lesson, user.id)
            ? [{ reason: LESSON_ACCESS_REASONS.NO_RETAKE, message: 'You are not allowed to retake this lesson.' }]
            : []),
    ];
}

/** Fails as a site does when somebody may not play the lesson now. */
export function requireAccess(call: Call, lesson: Lesson, password?: string, isReview = false): void {
    // The right password lifts only the password's reason, and a review only the one about
    // retakes. Of those left the first is reported, so a lesson that is not open yet says so
    // before it asks for a password.
    const reason = getReasons(call, lesson).find(
        entry =>
            !(entry.reason === LESSON_ACCESS_REASONS.PASSWORD && password === lesson.password) &&
            !(entry.reason === LESSON_ACCESS_REASONS.NO_RETAKE && isReview),
    );

    if (reason) {
        throw refusal(reason.reason, reason.message);
    }
}

/**
 * Without somebody to ask about the default 0 stands, which is meant to be nobody's id, so that
 * only teachers pass.
 */
export function requireReports({ site, user }: Call, lesson: Lesson, about = 0): void {
    if (about !== user.id && !isTeacher(site, user, lesson.course)) {
        throw noPermission('mod/lesson:viewreports');
    }
}

/**
 * Takes the running attempt unless another number is given. Only the answers of that attempt count
 * as answered, so a new one starts with none.
 */
export function getWalker({ site, user }: Call, lesson: Lesson, retry = getRetry(site, lesson, user.id)): Walker {
    const attempts = site.rows(lessonAttempts).where({ lesson: lesson.id, user: user.id, retry });

    return {
        lesson,
        answered: new Set(attempts.map(({ page }) => page)),
        teaches: isTeacher(site, user, lesson.course),
    };
}

/**
 * Undefined before a launch and again after the end, as finished timers are passed over. Of
 * several open ones the latest added counts.
 */
export function getTimer({ site, user }: Call, lesson: Lesson): LessonTimer | undefined {
    return site.rows(lessonTimers).where({ lesson: lesson.id, user: user.id, completed: false }).at(-1);
}

/** Notes that somebody does something in the lesson. */
export function touchTimer(call: Call, lesson: Lesson): LessonTimer {
    const timer = getTimer(call, lesson);
    if (!timer) {
        throw refusal('notlaunched', 'The attempt has not been launched.');
    }

    // Changes the row in place and puts nothing back, which relies on the table handing out its
    // own rows rather than copies.
    return Object.assign(timer, { lessontime: now() });
}

export interface Score {
    /**
     * Pages answered in this attempt, not all questions of the lesson.
     */
    questions: number;
    tries: number;
    /**
     * With custom points these are points reached and points possible; without them, right tries
     * and all tries that count.
     */
    earned: number;
    total: number;
    essays: number;
    /** In percent. */
    grade: number;
}

/** What an attempt has come to so far. */
export function getScore(site: Site, lesson: Lesson, user: User, retry: number): Score {
    const all = site.rows(lessonAttempts).where({ lesson: lesson.id, user: user.id, retry });
    const score: Score = { questions: 0, tries: 0, earned: 0, total: 0, essays: 0, grade: 0 };

    // The set takes each page once, however many tries it had.
    for (const id of new Set(all.map(({ page }) => page))) {
        const page = findPage(lesson, id);
        // Only the first tries up to the limit count. A limit of 0 or none becomes undefined, with
        // which slice keeps them all.
        const tries = all.filter(attempt => attempt.page === id).slice(0, lesson.maxattempts || undefined);

        score.questions++;
        score.tries += tries.length;
        score.essays += Number(page.kind === 'essay');
        // With points, the last try that counts stands for the page, measured against its best
        // answer; a page with negative scores alone adds 0 to the total.
        if (lesson.custom) {
            score.earned += getPoints(lesson, tries[tries.length - 1]);
            score.total += Math.max(0, ...(page.answers ?? []).map(answer => answer.score ?? 0));
        } else {
            // Without points every try weighs: a wrong one and then a right one make 1 of 2.
            score.earned += tries.filter(({ correct }) => correct).length;
            score.total += tries.length;
        }
    }
    // Questions missing from the required number count as wrong. With five required and three
    // answered right at once, the total grows from 3 to 5 and the grade is 60.
    if (!lesson.custom && score.questions) {
        score.total += Math.max((lesson.minquestions ?? 0) - score.questions, 0);
    }
    // Rounded to five decimals: 2 of 11 gives 18.18182. A total of 0 gives 0 instead of a division
    // by it.
    score.grade = score.total && Math.round((score.earned / score.total) * 10_000_000) / 100_000;

    return score;
}

/**
 * An essay carries its points inside its record, where they start at 0. For the others the stored
 * id leads back to the teacher's answer, and without one the try brings 0.
 */
function getPoints(lesson: Lesson, { page: pageId, answerid, useranswer }: LessonAttempt): number {
    const page = findPage(lesson, pageId);

    return page.kind === 'essay'
        ? (JSON.parse(useranswer) as { score: number }).score
        : (page.answers?.find(answer => getAnswerId(lesson, page, answer) === answerid)?.score ?? 0);
}

/** How much somebody has seen, in percent. A cluster is one thing to see. */
export function getProgress(site: Site, lesson: Lesson, user: User, retry: number): number {
    const own = { lesson: lesson.id, user: user.id, retry };
    const seen = new Set([
        ...site
            .rows(lessonAttempts)
            .where(own)
            .map(({ page }) => page),
        ...site
            .rows(lessonViews)
            .where(own)
            .map(({ page }) => page),
    ]);
    // Each part is one thing to see, as a list of page ids. A page, a cluster with two questions
    // and its end, and another page make three parts; whoever saw one question of the cluster has
    // 1 of 3, or 33 percent.
    const parts: number[][] = [];
    let isInCluster = false;

    for (const page of lesson.pages) {
        const id = getPageId(lesson, page);

        // Only questions join the part of their cluster. Other pages inside it are parts of their
        // own, except the ends of branches and clusters, which are left out.
        if (isInCluster && isQuestion(page)) {
            parts.at(-1)?.push(id);
        } else if (PAGE_KINDS[page.kind].qtype !== LESSON_PAGE_ENDOFBRANCH && page.kind !== 'endofcluster') {
            parts.push([id]);
        }
        // Set after the page is placed, so that the cluster page opens a part and the questions
        // behind it join that one.
        isInCluster = page.kind === 'cluster' || (isInCluster && page.kind !== 'endofcluster');
    }

    return Math.round((parts.filter(part => part.some(id => seen.has(id))).length / parts.length) * 100);
}

/** Ends an attempt, and brings its grade into the gradebook. */
export function finishAttempt(call: Call, lesson: Lesson): number {
    const { site, user } = call;
    // The number and the score have to be read before the grade row is added, as that row raises
    // the number.
    const retry = getRetry(site, lesson, user.id);
    const { grade } = getScore(site, lesson, user, retry);
    const own = { lesson: lesson.id, user: user.id };

    // Without a running timer touchTimer throws, and no grade row is added; a second end without a
    // new launch fails here.
    Object.assign(touchTimer(call, lesson), { completed: true });
    site.rows(lessonGrades).add({ ...own, retry, grade, completed: now() });

    // Practice lessons and those without a grade keep their rows here but stay out of the
    // gradebook.
    if (lesson.grade && !lesson.practice) {
        const cmid = getModuleId('lesson', lesson.id);
        // The row just added is among them, so a worse attempt leaves the best one standing. Rows
        // hold percent: a best of 80 in a lesson graded up to 10 gives 8.
        const best = Math.max(
            ...site
                .rows(lessonGrades)
                .where(own)
                .map(row => row.grade),
        );
        const result = { cmid, user: user.id, grade: (best * lesson.grade) / 100, feedback: '', timemodified: now() };
        site.rows(grades).put({ cmid, user: user.id }, result);
    }

    // The attempt that has just ended; getRetry already gives the next number.
    return retry;
}
