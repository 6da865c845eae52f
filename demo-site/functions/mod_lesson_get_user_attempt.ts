/*
 * Describes one user's try of a lesson: a list of pages with what was answered on each, and
 * statistics for the whole try. Lesson, user and try number form the key that the grade, timer,
 * attempt and view rows are all looked up by. Each question or content page is matched with its
 * last attempt or its view, and describeAnswers then draws its answers as rows of HTML. The right
 * to see the reports is checked before these rows are read.
 */
import {
    type Lesson,
    type LessonAnswer,
    lessonAttempts,
    lessonGrades,
    type LessonPage,
    lessonTimers,
    lessonViews,
} from '../content/activities/lesson';
import { defineFunction } from '../kit/function';
import { escapeHtml } from '../kit/html';
import { isRight } from '../kit/lessons/answers';
import { getLessonFor, getScore, requireReports } from '../kit/lessons/attempts';
import { getAnswerId, getPageId, isQuestion, PAGE_KINDS } from '../kit/lessons/pages';
import { describePage, getLessonArea, pageRecord } from '../kit/lessons/records';
import { float, int, list, record, text, warnings } from '../kit/types';

/** What somebody has done in an attempt, page by page. */
export default defineFunction({
    parameters: { lessonid: int(), userid: int(), lessonattempt: int() },
    answer: {
        answerpages: list({
            page: record(pageRecord).optional(),
            title: text(),
            contents: text(),
            qtype: text(),
            grayout: int(),
            answerdata: record({
                score: text(),
                response: text(),
                responseformat: int(),
                answers: list(list(text())).optional(),
            }).optional(),
        }),
        userstats: record({
            grade: float(),
            completed: int(),
            timetotake: int(),
            gradeinfo: record({
                nquestions: int(),
                attempts: int(),
                total: float(),
                earned: float(),
                grade: float(),
            }).optional(),
        }),
        warnings: warnings(),
    },
    run({ lessonid, userid, lessonattempt: retry }, call) {
        const { site } = call;
        const lesson = getLessonFor(call, lessonid);
        requireReports(call, lesson, userid);

        const own = { lesson: lessonid, user: userid, retry };
        // These figures are worked out afresh for the given user and end up in gradeinfo. The
        // grade and completion directly under userstats come from the stored grade row instead, so
        // the two grades have different sources.
        const { questions, tries, total, earned, grade } = getScore(site, lesson, site.users.get(userid), retry);
        const result = site.rows(lessonGrades).first(own);
        // The last matching timer counts. One that started at 1000 and was last moved to 1300
        // gives a time taken of 300; without a timer it is 0.
        const timer = site.rows(lessonTimers).where(own).at(-1);

        return {
            answerpages: lesson.pages
                .filter(({ kind }) => isQuestion({ kind, title: '' }) || kind === 'content')
                .map(page => {
                    const id = getPageId(lesson, page);
                    // A page can be answered several times within one try; the last stored row is
                    // the one described, and it is undefined if there is none.
                    const attempt = site
                        .rows(lessonAttempts)
                        .where({ ...own, page: id })
                        .at(-1);
                    // An attempt or a view is enough to make a page seen. An unseen page gets
                    // grayout 1 and no answerdata at all, since spreading false adds no keys.
                    const isSeen = !!attempt || !!site.rows(lessonViews).first({ ...own, page: id });

                    // The score is left empty for essays and for pages seen without an attempt, so
                    // that neither is shown as wrong.
                    return {
                        page: describePage(call, lesson, page),
                        title: call.html(page.title),
                        contents: call.html(page.contents ?? '', getLessonArea(lesson)),
                        qtype: PAGE_KINDS[page.kind].name,
                        grayout: Number(!isSeen),
                        ...(isSeen && {
                            answerdata: {
                                score: attempt && page.kind !== 'essay' ? (attempt.correct ? 'Correct' : 'Wrong') : '',
                                response: '',
                                responseformat: 1,
                                answers: describeAnswers(lesson, page, attempt),
                            },
                        }),
                    };
                }),
            userstats: {
                grade: result?.grade ?? 0,
                completed: result?.completed ?? 0,
                timetotake: timer ? timer.lessontime - timer.starttime : 0,
                ...(result && { gradeinfo: { nquestions: questions, attempts: tries, total, earned, grade } }),
            },
            warnings: [],
        };
    },
});

/**
 * Turns the answers of a page into rows of cells, where each cell is text or HTML. The attempt may
 * be missing, as for a content page that was only viewed; then nothing is checked and text fields
 * are empty.
 */
function describeAnswers(
    lesson: Lesson,
    page: LessonPage,
    attempt?: { answerid: number; useranswer: string },
): string[][] {
    const answers = page.answers ?? [];
    const isChosen = (answer: LessonAnswer): boolean => {
        const id = getAnswerId(lesson, page, answer);

        // With option set, useranswer is a comma-separated list of answer ids. Splitting it and
        // comparing whole ids matters: in '12,15' the id 12 is found, but 1 is not. Other pages
        // compare the single answerid.
        return page.option ? !!attempt?.useranswer.split(',').includes(String(id)) : attempt?.answerid === id;
    };

    switch (page.kind) {
        // Tags are taken out of the label because it goes into an attribute value; a label in bold
        // comes out as its bare text.
        case 'content':
            return answers.map(({ text: label }) => [
                `<input type="button" name="c" value="${label.replace(/<[^>]+>/g, '')}">`,
            ]);
        // The record of an essay is JSON with the text under answer. Without an attempt an empty
        // object is parsed, which gives an empty string.
        case 'essay':
            return [[(JSON.parse(attempt?.useranswer ?? '{}') as { answer?: string }).answer ?? '']];
        // The share is 100 or 0 because just one person's attempt is looked at, not those of a
        // group.
        case 'truefalse':
        case 'multichoice':
            return answers.map(answer => [
                `<div${isRight(lesson, page, answer) ? ' class="highlight"' : ''}><input type="checkbox" name="answer[]"
                disabled${isChosen(answer) ? ' checked' : ''}> ${answer.text}</div>`,
                `${isChosen(answer) ? 100 : 0}% checked this one.`,
            ]);
        // What the user typed is escaped, or a quotation mark in it would end the value attribute
        // early.
        default:
            return [
                [`<input type="text" size="50" disabled value="${escapeHtml(attempt?.useranswer ?? '')}">`, '100%'],
            ];
    }
}
