/*
 * Turns the grade report of one student in one course into a flat list of grade items.
 * getGradeReport settles the course, the student and the entries. The entries that are not
 * categories then go through describeItem, which works out type, ids, percentage and letter for
 * each. The answer is a list, but it holds just this one student.
 */
import { fullName } from '../content/people';
import { findModule } from '../kit/activities';
import type { Call } from '../kit/call';
import { defineFunction } from '../kit/function';
import type { Entry } from '../kit/gradebook';
import { formatFeedback, formatGrade, getGradeReport, getLetter, studentParameters } from '../kit/grade-report';
import { float, int, list, text, warnings, bool } from '../kit/types';

export default defineFunction({
    parameters: studentParameters,
    answer: {
        usergrades: list({
            courseid: int(),
            userid: int(),
            userfullname: text(),
            maxdepth: int(),
            gradeitems: list({
                id: int(),
                itemname: text().nullable(),
                itemtype: text(),
                itemmodule: text().nullable(),
                iteminstance: int(),
                itemnumber: int().nullable(),
                outcomeid: int().nullable(),
                cmid: int().optional(),
                weightraw: float().optional(),
                graderaw: float().nullable(),
                gradedatesubmitted: int().nullable(),
                gradedategraded: int().nullable(),
                gradehiddenbydate: bool(),
                gradeneedsupdate: bool(),
                gradeishidden: bool(),
                gradeformatted: text(),
                grademin: float(),
                grademax: float(),
                percentageformatted: text(),
                lettergradeformatted: text(),
                feedback: text(),
                feedbackformat: int(),
            }),
        }),
        warnings: warnings(),
    },
    run(parameters, call) {
        const { course, student, entries } = getGradeReport(call, parameters);

        // The maxdepth is taken over all entries, including the categories that gradeitems leaves
        // out, so it reflects the full nesting. It needs at least one entry, because Math.max of
        // nothing is -Infinity.
        return {
            usergrades: [
                {
                    courseid: course.id,
                    userid: student.id,
                    userfullname: fullName(student),
                    maxdepth: Math.max(...entries.map(({ level }) => level)),
                    gradeitems: entries
                        .filter(({ kind }) => kind !== 'category')
                        .map(entry => describeItem(call, course.id, entry)),
                },
            ],
            warnings: [],
        };
    },
});

/**
 * Describes one entry, which may or may not be backed by a module. What only a module can supply
 * falls back to null or 0 without one, and cmid is then left out altogether.
 */
function describeItem(call: Call, courseId: number, entry: Entry) {
    const { id, kind, level, name, item, result, max, weight } = entry;
    // Most type and id fields below turn on whether this is set; an entry without an item, or an
    // item without a cmid, has no module.
    const module = item?.cmid ? findModule(call.site, item.cmid) : undefined;
    // Stays undefined without a grade, so that the texts below become '-' instead of a zero. A
    // grade of 15 with a max of 20 gives 75, shown as '75.00 %'.
    const percentage = result.grade === null ? undefined : (result.grade / max) * 100;

    // The itemtype is settled in order: a module makes it 'mod', any other item 'manual', and what
    // remains is 'course' at level 2 or 'category' at another level. A total has no itemname.
    return {
        id,
        itemname: kind === 'total' ? null : call.html(name),
        itemtype: module ? 'mod' : kind === 'item' ? 'manual' : level === 2 ? 'course' : 'category',
        itemmodule: module?.type.name ?? null,
        iteminstance: module?.activity.id ?? 0,
        itemnumber: module ? (item?.outcome?.itemnumber ?? 0) : null,
        outcomeid: item?.outcome?.id ?? null,
        ...(module && { cmid: module.id }),
        weightraw: weight,
        graderaw: result.grade,
        gradedatesubmitted: null,
        gradedategraded: result.time ?? null,
        gradehiddenbydate: false,
        gradeneedsupdate: false,
        gradeishidden: !!item?.hidden,
        gradeformatted: formatGrade(entry),
        grademin: 0,
        grademax: max,
        percentageformatted: percentage === undefined ? '-' : `${percentage.toFixed(2)} %`,
        lettergradeformatted: percentage === undefined ? '-' : getLetter(percentage),
        feedback: formatFeedback(call, courseId, entry),
        feedbackformat: 1,
    };
}
