/*
 * Closes a lesson attempt, or looks back at the last one in review, and reports the result as a
 * list of named values. Access is checked first, then the retry number is settled, and score and
 * progress are read for that retry. Teachers get a notice in place of a grade.
 */
import { LESSON_RESULTS } from '../../src/core/site-protocol/lesson';
import { isTeacher } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { defineFunction } from '../kit/function';
import { finishAttempt, getLessonFor, getProgress, getRetry, getScore, requireAccess } from '../kit/lessons/attempts';
import { getPageId } from '../kit/lessons/pages';
import { messages } from '../kit/lessons/records';
import { bool, int, list, text, warnings } from '../kit/types';

/** Ends an attempt, and says how it was. Each value travels as JSON. */
export default defineFunction({
    parameters: {
        lessonid: int(),
        password: text().default(''),
        outoftime: bool().default(false),
        review: bool().default(false),
    },
    answer: {
        data: list({ name: text(), value: text(), message: text() }),
        messages: messages(),
        warnings: warnings(),
    },
    run({ lessonid, password, outoftime, review }, call) {
        const { site, user } = call;
        const lesson = getLessonFor(call, lessonid);
        const data: { name: string; value: string; message: string }[] = [];
        // push returns the new length, and void discards it. Strings gain quotes as JSON, numbers
        // don't.
        const tell = (name: string, value: unknown, message = ''): void =>
            void data.push({ name, value: JSON.stringify(value), message });
        requireAccess(call, lesson, password, review);

        if (isTeacher(site, user, lesson.course)) {
            tell('displayofgrade', true, 'Display of grade (for students only)');
        } else {
            // A review changes nothing and reads the attempt before the current one: if getRetry
            // gives 3, it looks at 2. Otherwise finishAttempt closes the attempt and returns the
            // number that the score and progress below need.
            const retry = review ? getRetry(site, lesson, user.id) - 1 : finishAttempt(call, lesson);
            const { questions, earned, grade, essays } = getScore(site, lesson, user, retry);
            const highest = lesson.grade ?? 0;

            tell('gradelesson', 1);
            if (outoftime) {
                tell('eolstudentoutoftime', true, 'Attention: You ran out of time for this lesson.');
            }
            // Without questions there is no count, grade or essay line.
            if (questions) {
                tell('numberofpagesviewed', questions, `Number of questions answered: ${questions}`);
                // With custom scoring, earned holds points and not a number of correct answers, so
                // this line would mislead.
                if (!lesson.custom) {
                    tell('numberofcorrectanswers', earned, `Number of correct answers: ${earned}`);
                }
                if (highest) {
                    // The grade is a percentage, turned into points with one decimal: 85 with a
                    // highest of 30 gives 2550 / 10 = 255, then 25.5.
                    const points = Math.round((grade * highest) / 10) / 10;
                    const value = { grade: points, total: highest };
                    tell('yourcurrentgradeisoutof', value, `Your current grade is ${points} out of ${highest}`);
                }
                if (essays) {
                    tell('essaysnotgraded', essays, `Essays that will be graded later: ${essays}`);
                }
            }
            if (lesson.progressbar) {
                const progress = getProgress(site, lesson, user, retry);
                tell('progresscompleted', progress, `You have completed ${progress}% of the lesson`);
            }
            if (lesson.modattempts) {
                // The review link opens the lesson at its first page.
                const page = getPageId(lesson, lesson.pages[0]);
                const url = `${site.url}/mod/lesson/view.php?id=${getModuleId('lesson', lesson.id)}&pageid=${page}`;

                // An address isn't JSON, and some sites send it as it is.
                data.push({ name: LESSON_RESULTS.REVIEW, value: url, message: '' });
            }
        }
        // This stands outside the branches, so teachers get the link too. The stored link holds a
        // placeholder that becomes this site's address.
        if (lesson.activitylink) {
            tell(LESSON_RESULTS.NEXT_ACTIVITY, lesson.activitylink.replaceAll('@@SITE@@', site.url));
        }

        return { data, messages: [], warnings: [] };
    },
});
