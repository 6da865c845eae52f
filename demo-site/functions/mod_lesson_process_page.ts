/*
 * Handles what the caller sends from a lesson page: an answer to judge, a button pressed on a
 * content page, or a step in a review. The call first checks access, then gathers the try number,
 * the earlier attempts on this page and a walker that turns jumps into page ids. One of three
 * branches fills in the shared answer object, whose defaults mean staying on the page. Score and
 * progress are worked out last, so they include what the branch has just stored.
 */
import { LESSON_NEXTPAGE } from '../../src/core/site-protocol/lesson';
import { lessonAttempts, lessonViews } from '../content/activities/lesson';
import { isTeacher } from '../kit/access';
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { judge } from '../kit/lessons/answers';
import {
    getLessonFor,
    getProgress,
    getRetry,
    getScore,
    getWalker,
    requireAccess,
    touchTimer,
} from '../kit/lessons/attempts';
import { findPage, getAnswerId, getJump, isQuestion, walk } from '../kit/lessons/pages';
import { messages, score } from '../kit/lessons/records';
import { bool, int, list, text, warnings } from '../kit/types';

/** Takes an answer, and says what follows. */
export default defineFunction({
    parameters: {
        lessonid: int(),
        pageid: int(),
        data: list({ name: text(), value: text() }),
        password: text().default(''),
        review: bool().default(false),
    },
    answer: {
        newpageid: int(),
        inmediatejump: bool(),
        nodefaultresponse: bool(),
        feedback: text(),
        attemptsremaining: int().nullable(),
        correctanswer: bool(),
        noanswer: bool(),
        isessayquestion: bool(),
        maxattemptsreached: bool(),
        response: text(),
        studentanswer: text(),
        userresponse: text(),
        reviewmode: bool(),
        ongoingscore: text(),
        progress: score(),
        displaymenu: bool(),
        messages: messages(),
        warnings: warnings(),
    },
    run({ lessonid, pageid, data, password, review }, call) {
        const { site, user } = call;
        const lesson = getLessonFor(call, lessonid);
        requireAccess(call, lesson, password, review);
        // A review leaves the timer as it is, since it looks back at an earlier try.
        if (!review) {
            touchTimer(call, lesson);
        }

        const page = findPage(lesson, pageid);
        // If two fields share a name, the later one wins.
        const fields = Object.fromEntries(data.map(({ name, value }) => [name, value]));
        // A review works on the try before the current one: if getRetry gives 2, the attempts and
        // the score are those of try 1.
        const retry = getRetry(site, lesson, user.id) - Number(review);
        const teaches = isTeacher(site, user, lesson.course);
        const own = { lesson: lessonid, user: user.id, retry };
        // Read before a new attempt is added, so its length is the number of earlier tries at this
        // page.
        const before = site.rows(lessonAttempts).where({ ...own, page: pageid });
        const walker = getWalker(call, lesson, retry);
        const go = (jump: number): number => walk(walker, page, jump);
        // Branches overwrite just the fields they need to. A result without newpageid therefore
        // keeps the user on the current page.
        const answer = {
            newpageid: pageid,
            inmediatejump: false,
            nodefaultresponse: false,
            feedback: '',
            attemptsremaining: null as number | null,
            correctanswer: false,
            noanswer: false,
            isessayquestion: page.kind === 'essay',
            maxattemptsreached: false,
            response: '',
            studentanswer: '',
            userresponse: '',
        };

        // This has to come before the first use of go, which reads the walker: the page being left
        // must already count as answered when a jump is worked out.
        walker.answered.add(pageid);
        if (review) {
            const answerid = before.at(-1)?.answerid;
            const chosen = page.answers?.find(candidate => getAnswerId(lesson, page, candidate) === answerid);
            // In a review a question follows the jump of the answer last given. A jump of 0, or no
            // such answer, becomes the next page, so that the review moves on instead of staying.
            // Content pages follow the button that was pressed.
            const jump = isQuestion(page)
                ? (chosen ? getJump(lesson, chosen) : 0) || LESSON_NEXTPAGE
                : Number(fields.jumpto);

            Object.assign(answer, { newpageid: go(jump), inmediatejump: true });
        } else if (!isQuestion(page)) {
            // A missing jumpto counts as 0. The page reached is stored with the view as well as
            // returned, so both agree.
            const newpageid = go(Number(fields.jumpto ?? 0));
            Object.assign(answer, { newpageid, inmediatejump: true });
            site.rows(lessonViews).add({ ...own, page: pageid, nextpageid: newpageid, timeseen: now() });
        } else {
            Object.assign(answer, answerQuestion());
        }

        return {
            ...answer,
            reviewmode: review,
            ongoingscore: lesson.ongoing && !teaches ? describeScore() : '',
            progress: lesson.progressbar && !teaches ? getProgress(site, lesson, user, retry) : null,
            displaymenu: !!lesson.displayleft,
            messages: answer.attemptsremaining
                ? [{ message: `You have ${answer.attemptsremaining} attempt(s) remaining`, type: 'info' }]
                : [],
            warnings: [],
        };

        // Judges the answer, stores it and returns the fields that differ from the defaults. It
        // leaves early, storing nothing, if there is no answer or no try left. It uses before as
        // read at the start of the call, so the new attempt is not counted twice.
        function answerQuestion(): Partial<typeof answer> {
            const verdict = judge(lesson, page, fields);
            // A maximum of 0 means no limit. Infinity lets the comparisons and the subtraction
            // below work without a special case.
            const maximum = lesson.maxattempts || Infinity;

            // Checked ahead of the limit, so an empty answer costs no try and gets this message
            // even when none are left.
            if (!verdict) {
                return { noanswer: true, feedback: 'No answer given. Please go back and submit an answer.' };
            }
            // The answer is judged but not stored here, and the user is sent on to the next page.
            if (before.length >= maximum) {
                return {
                    maxattemptsreached: true,
                    newpageid: go(LESSON_NEXTPAGE),
                    feedback: 'The maximum number of attempts has been reached.',
                };
            }

            const { isCorrect, answer: chosen, given, record } = verdict;
            const jump = chosen ? getJump(lesson, chosen) : 0;
            // What is left once this answer is counted: with a maximum of 3 and one earlier
            // attempt, 3 - 1 - 1 = 1.
            const left = maximum - before.length - 1;
            // An essay is not wrong merely because it is not correct yet; it waits for a grade.
            const isWrong = !isCorrect && page.kind !== 'essay';
            const usual =
                page.kind === 'essay' ? 'Your instructor will grade it.' : isWrong ? 'That’s wrong.' : 'That’s right.';
            // The response from judging comes first, then that of the chosen answer. If the result
            // is empty, the usual text steps in, but only when the lesson gives feedback, or when
            // it offers a review and the answer is wrong.
            const response =
                (verdict.response ?? chosen?.response) || (lesson.feedback || (lesson.review && isWrong) ? usual : '');
            // True when a try that is not correct would stay on the page with none left. The user
            // is then sent to the next page, or they would be stuck. An answer with a jump of its
            // own keeps that jump.
            const isLast = !isCorrect && !jump && left <= 0;
            const newpageid = go(isLast ? LESSON_NEXTPAGE : jump);

            // A teacher's answer is judged and answered like any other but leaves no row, so
            // trying out a lesson uses up no attempts.
            if (!teaches) {
                site.rows(lessonAttempts).add({
                    ...own,
                    page: pageid,
                    answerid: chosen ? getAnswerId(lesson, page, chosen) : 0,
                    correct: isCorrect,
                    useranswer: record,
                    timeseen: now(),
                    nextpageid: newpageid,
                });
            }

            // The remaining tries are given only if the user stays on the page and there is a
            // limit: a first wrong answer out of 3 gives 2, while an unlimited lesson gives null.
            // maxattemptsreached stays false when just one try was allowed. An empty response
            // makes the feedback empty too.
            return {
                correctanswer: isCorrect,
                newpageid,
                maxattemptsreached: isLast && maximum > 1,
                attemptsremaining: !isCorrect && !jump && left > 0 && left < Infinity ? left : null,
                response,
                studentanswer: given,
                userresponse: record,
                nodefaultresponse: !response,
                feedback:
                    response &&
                    `<div class="box generalbox">${page.contents ?? ''}</div>
                    <div class="correctanswer generalbox"><em>Your answer</em>: ${given}</div>
                    <div class="box feedback generalbox">${call.html(response)}</div>`,
            };
        }

        // Runs after the branches above, so the answer just stored is part of the score. Custom
        // scoring speaks of points out of a total, other lessons of correct answers out of tries.
        function describeScore(): string {
            const { earned, total, tries } = getScore(site, lesson, user, retry);

            return lesson.custom
                ? `You have earned ${earned} point(s) out of ${total} point(s) thus far.`
                : `You have answered ${earned} correctly out of ${tries} attempts.`;
        }
    },
});
