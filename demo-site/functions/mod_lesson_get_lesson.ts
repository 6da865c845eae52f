/*
 * Returns one lesson with its settings. The identifying fields are filled in here, and
 * describeLesson adds the rest, which it shares with the list of lessons by course.
 */
import { getModuleId } from '../kit/activities';
import { defineFunction } from '../kit/function';
import { getLessonFor } from '../kit/lessons/attempts';
import { describeLesson, lessonFields } from '../kit/lessons/records';
import { int, record, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { lessonid: int(), password: text().default('') },
    answer: {
        lesson: record({
            id: int(),
            coursemodule: int(),
            course: int(),
            name: text(),
            intro: text(),
            introformat: int(),
            ...lessonFields,
        }),
        warnings: warnings(),
    },
    run({ lessonid, password }, call) {
        const lesson = getLessonFor(call, lessonid);

        // The password goes to describeLesson, which decides the shared fields with it. Its result
        // is spread last, so it would win over a field of the same name above. A lesson without an
        // intro gets an empty one.
        return {
            lesson: {
                id: lesson.id,
                coursemodule: getModuleId('lesson', lesson.id),
                course: lesson.course,
                name: call.html(lesson.name),
                intro: call.html(lesson.intro ?? ''),
                introformat: 1,
                ...describeLesson(lesson, call, password),
            },
            warnings: [],
        };
    },
});
