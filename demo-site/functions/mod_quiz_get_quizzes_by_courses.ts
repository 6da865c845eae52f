/*
 * Describes quizzes through the shared instances function, declaring the fields that quizzes add
 * and a callback that fills them. The callback takes the settings from withDefaults and the intro
 * files from the context of the quiz's module. Flags go out as 0 or 1, because the answer declares
 * them as integers.
 */
import { contextId } from '../kit/contexts';
import { getFileSize, getMimeType } from '../content/files';
import { quizzes, withDefaults } from '../content/activities/quiz';
import { getModuleId } from '../kit/activities';
import { defineInstancesFunction } from '../kit/instances-function';
import { getHighestSum } from '../kit/quizzes/attempts';
import { file, float, int, list, text } from '../kit/types';

export default defineInstancesFunction(
    quizzes,
    'quizzes',
    {
        introfiles: list(file),
        timeopen: int(),
        timeclose: int(),
        timelimit: int(),
        overduehandling: text(),
        graceperiod: int(),
        preferredbehaviour: text(),
        attempts: int(),
        grademethod: int(),
        decimalpoints: int(),
        questiondecimalpoints: int(),
        sumgrades: float(),
        grade: float(),
        navmethod: text(),
        allowofflineattempts: int(),
        autosaveperiod: int(),
        hasfeedback: int(),
        hasquestions: int(),
    },
    (quiz, call) => {
        const settings = withDefaults(quiz);
        // Files are stored by context, so the quiz's id is translated twice: to the id of its
        // module, and from there to the context.
        const contextid = contextId('module', getModuleId('quiz', quiz.id));

        // sumgrades and grade are two scales: the first is the highest sum, worked out from the
        // quiz, the second a setting. hasfeedback and hasquestions aren't settings either, but
        // follow from the length of their lists, so a quiz without pages reports 0 for its
        // questions.
        return {
            introfiles: call.site.files.where({ contextid, filearea: 'intro' }).map(item => ({
                filename: item.filename,
                filepath: item.filepath,
                filesize: getFileSize(item),
                fileurl: call.fileUrl(item),
                timemodified: item.timemodified,
                mimetype: getMimeType(item.filename),
                isexternalfile: false,
            })),
            timeopen: settings.timeopen,
            timeclose: settings.timeclose,
            timelimit: settings.timelimit,
            overduehandling: settings.overduehandling,
            graceperiod: settings.graceperiod,
            preferredbehaviour: settings.preferredbehaviour,
            attempts: settings.attempts,
            grademethod: settings.grademethod,
            decimalpoints: settings.decimalpoints,
            questiondecimalpoints: settings.questiondecimalpoints,
            sumgrades: getHighestSum(quiz),
            grade: settings.grade,
            navmethod: settings.navmethod,
            allowofflineattempts: Number(settings.allowofflineattempts),
            autosaveperiod: settings.autosaveperiod,
            hasfeedback: Number(settings.overallfeedback.length > 0),
            hasquestions: Number(settings.pages.length > 0),
        };
    },
);
