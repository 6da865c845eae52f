/*
 * Delivers one lesson page with its answers, files, running score and progress. Access is checked
 * before anything is read from the page, then the retry is chosen, and the score, the progress and
 * any earlier answer all refer to it. Outside review the call also keeps a running timer up to
 * date.
 */
import { isTeacher } from '../kit/access';
import { describeFile } from '../kit/assign';
import { contextId } from '../kit/contexts';
import { getModuleId } from '../kit/activities';
import { lessonAttempts } from '../content/activities/lesson';
import { defineFunction } from '../kit/function';
import {
    getLessonFor,
    getProgress,
    getRetry,
    getScore,
    getTimer,
    requireAccess,
    touchTimer,
} from '../kit/lessons/attempts';
import { renderPage } from '../kit/lessons/html';
import { findPage, getAnswerId, getJump } from '../kit/lessons/pages';
import { describePage, getLessonArea, messages, pageRecord, score } from '../kit/lessons/records';
import { bool, file, float, int, list, record, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        lessonid: int(),
        pageid: int(),
        password: text().default(''),
        review: bool().default(false),
        returncontents: bool().default(false),
    },
    answer: {
        page: record(pageRecord).optional(),
        newpageid: int(),
        pagecontent: text().optional(),
        ongoingscore: text(),
        progress: score(),
        contentfiles: list(file),
        answers: list({
            id: int(),
            answerfiles: list(file),
            responsefiles: list(file),
            jumpto: int().optional(),
            grade: int().optional(),
            score: float().optional(),
            answer: text().optional(),
            response: text().optional(),
        }),
        messages: messages(),
        displaymenu: bool(),
        warnings: warnings(),
    },
    run({ lessonid, pageid, password, review, returncontents }, call) {
        const { site, user } = call;
        const lesson = getLessonFor(call, lessonid);
        // This must stay ahead of the timer and the page, so that a refused caller neither changes
        // the one nor sees the other.
        requireAccess(call, lesson, password, review);

        const page = findPage(lesson, pageid);
        // A review shows the previous attempt: true counts as 1, so a retry of 2 becomes 1.
        const retry = getRetry(site, lesson, user.id) - Number(review);
        const teaches = isTeacher(site, user, lesson.course);
        const { earned, total, tries } = getScore(site, lesson, user, retry);
        // These conditions pick the caller's answers to this page in the chosen attempt. Only a
        // review uses them.
        const seen = { lesson: lessonid, user: user.id, retry, page: pageid };
        const area = getLessonArea(lesson);
        // A review leaves the timer alone, because the attempt it shows is already over.
        if (getTimer(call, lesson) && !review) {
            touchTimer(call, lesson);
        }

        // The page is rendered only on request, and in review it is filled with the last answer
        // given to it. The running score is empty for teachers and for lessons that don't show it;
        // custom scoring speaks of points, other lessons of correct answers. Progress is null
        // where no bar is shown. A content file is listed only if its name occurs in the page's
        // contents, so a page without contents lists none. Missing answers become an empty list,
        // and a missing score becomes 0.
        return {
            page: describePage(call, lesson, page),
            newpageid: 0,
            pagecontent: returncontents
                ? call.html(
                      renderPage(lesson, page, review ? site.rows(lessonAttempts).where(seen).at(-1) : undefined),
                      area,
                  )
                : undefined,
            ongoingscore:
                !lesson.ongoing || teaches
                    ? ''
                    : lesson.custom
                      ? `You have earned ${earned} point(s) out of ${total} point(s) thus far.`
                      : `You have answered ${earned} correctly out of ${tries} attempts.`,
            progress: lesson.progressbar && !teaches ? getProgress(site, lesson, user, retry) : null,
            contentfiles: site.files
                .where({ contextid: contextId('module', getModuleId('lesson', lesson.id)), filearea: 'page_contents' })
                .filter(({ filename }) => page.contents?.includes(filename))
                .map(found => describeFile(call, found)),
            answers: (page.answers ?? []).map(answer => ({
                id: getAnswerId(lesson, page, answer),
                answerfiles: [],
                responsefiles: [],
                jumpto: getJump(lesson, answer),
                grade: 0,
                score: answer.score ?? 0,
                answer: call.html(answer.text, area),
                response: call.html(answer.response ?? '', area),
            })),
            messages: [],
            displaymenu: !!lesson.displayleft,
            warnings: [],
        };
    },
});
