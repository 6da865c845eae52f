/*
 * Looks up the overall feedback that a quiz gives for a grade, and lists the stored files that
 * this feedback mentions by name. The bounds of the feedbacks are fractions of the quiz's grade,
 * so the grade passed in has to be on the quiz's own scale.
 */
import { getFileSize, getMimeType } from '../content/files';
import { getModuleId } from '../kit/activities';
import { contextId } from '../kit/contexts';
import { defineFunction } from '../kit/function';
import { getQuizFor } from '../kit/quizzes/attempts';
import { file, float, int, list, text, warnings } from '../kit/types';
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';

export default defineFunction({
    parameters: { quizid: int(), grade: float() },
    answer: {
        feedbacktext: text(),
        feedbacktextformat: int().optional(),
        feedbackinlinefiles: list(file).optional(),
        warnings: warnings(),
    },
    run({ quizid, grade }, call) {
        const quiz = getQuizFor(call.site, call.user, quizid);
        const contextid = contextId('module', getModuleId('quiz', quizid));
        // The first feedback whose lower bound is reached wins, so they need to be listed from the
        // highest bound down. With a quiz grade of 10 and bounds of 0.5 and 0, a grade of 5 gets
        // the first and 4.9 the second.
        const feedback = quiz.overallfeedback.find(({ from }) => grade >= from * quiz.grade);
        // If no feedback matches, the condition is undefined for each file, so none is listed.
        const files = call.site.files
            .where({ contextid, filearea: 'feedback' })
            .filter(({ filename }) => feedback?.text.includes(filename));

        return {
            feedbacktext: call.html(feedback?.text ?? '', `${contextid}/mod_quiz/feedback/0`),
            feedbacktextformat: CoreTextFormat.FORMAT_HTML,
            feedbackinlinefiles: files.map(item => ({
                filename: item.filename,
                filepath: item.filepath,
                filesize: getFileSize(item),
                fileurl: call.fileUrl(item),
                timemodified: item.timemodified,
                mimetype: getMimeType(item.filename),
                isexternalfile: false,
            })),
            warnings: [],
        };
    },
});
