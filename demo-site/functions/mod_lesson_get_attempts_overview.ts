/*
 * Builds the teacher's report on a lesson: every student with their attempts, and the average,
 * highest and lowest score and time. Timers are the source, one for each attempt, and grades are
 * joined to them by user and retry. The students are built first, and the totals are then drawn
 * from their finished attempts.
 */
import { lessonGrades, lessonTimers } from '../content/activities/lesson';
import { groups } from '../content/groups';
import { fullName } from '../content/people';
import { defineFunction } from '../kit/function';
import { getLessonFor, requireReports } from '../kit/lessons/attempts';
import { bool, float, int, list, record, text, warnings } from '../kit/types';

/**
 * Null stands for a value that doesn't exist yet, such as an average without finished attempts.
 */
const number = () => float().nullable();

export default defineFunction({
    parameters: { lessonid: int(), groupid: int().default(0) },
    answer: {
        data: record({
            lessonscored: bool(),
            numofattempts: int(),
            avescore: number(),
            highscore: number(),
            lowscore: number(),
            avetime: number(),
            hightime: number(),
            lowtime: number(),
            students: list({
                id: int(),
                fullname: text(),
                bestgrade: float(),
                attempts: list({ try: int(), grade: number(), timestart: int(), timeend: int(), end: int() }),
            }).optional(),
        }).optional(),
        warnings: warnings(),
    },
    run({ lessonid, groupid }, call) {
        const { site } = call;
        const lesson = getLessonFor(call, lessonid);
        requireReports(call, lesson);

        // Group 0 means no group, and undefined members let every timer through.
        const members = groupid ? site.rows(groups).get(groupid).members : undefined;
        const timers = site
            .rows(lessonTimers)
            .where({ lesson: lessonid })
            .filter(({ user }) => !members || members.includes(user));
        // Without timers the data field is left out altogether, not sent with zeros.
        if (!timers.length) {
            return { warnings: [] };
        }

        // The set names each user once, in the order of their first timer. An attempt without a
        // stored grade shows null, and an open one has 0 for both timeend and end.
        const students = [...new Set(timers.map(({ user }) => user))].map(id => {
            const attempts = timers
                .filter(({ user }) => user === id)
                .map(({ retry, starttime, lessontime, completed }) => ({
                    try: retry,
                    grade: site.rows(lessonGrades).first({ lesson: lessonid, user: id, retry })?.grade ?? null,
                    timestart: starttime,
                    timeend: completed ? lessontime : 0,
                    end: Number(completed),
                }));

            // The leading 0 keeps the best grade at 0 when no attempt has a grade.
            return {
                id,
                fullname: fullName(site.users.get(id)),
                bestgrade: Math.max(0, ...attempts.map(({ grade }) => grade ?? 0)),
                attempts,
            };
        });
        // Open attempts stay in the students' lists but don't count here; their timeend of 0 would
        // make the times negative.
        const finished = students.flatMap(({ attempts }) => attempts).filter(({ end }) => end);
        // A finished attempt without a grade counts as 0, which lowers the average.
        const scores = finished.map(({ grade }) => grade ?? 0);
        const times = finished.map(({ timestart, timeend }) => timeend - timestart);

        return {
            data: {
                lessonscored: !!lesson.grade,
                numofattempts: finished.length,
                ...summarize('score', scores),
                ...summarize('time', times),
                students,
            },
            warnings: [],
        };
    },
});

/**
 * Names its keys after the first argument: 'score' with 50, 75 and 76 gives avescore 67, highscore
 * 76 and lowscore 50.
 */
function summarize<Name extends 'score' | 'time'>(name: Name, values: number[]) {
    const sum = values.reduce((total, value) => total + value, 0);

    // An empty list needs the null, as the average would be NaN and the extremes infinite. The
    // cast is there because computed keys lose their exact names in the type.
    return {
        [`ave${name}`]: values.length ? Math.round(sum / values.length) : null,
        [`high${name}`]: values.length ? Math.max(...values) : null,
        [`low${name}`]: values.length ? Math.min(...values) : null,
    } as Record<`ave${Name}` | `high${Name}` | `low${Name}`, number | null>;
}
