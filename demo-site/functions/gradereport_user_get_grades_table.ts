/*
 * Gives the grade report of one student as rows of table cells. getGradeReport settles the course,
 * the student and the entries, and describeTable turns those entries into the table, whose fields
 * are spread beside the ones that identify course and student.
 */
import { getGradeReport, studentParameters } from '../kit/grade-report';
import { defineFunction } from '../kit/function';
import { describeTable } from '../kit/grade-table';
import { fullName } from '../content/people';
import { int, list, record, text, warnings } from '../kit/types';

/**
 * All nine columns of a row share this shape. It is optional as a whole as well as field by field,
 * so a row may leave out a column entirely.
 */
const cell = record({
    class: text().optional(),
    colspan: int().optional(),
    rowspan: int().optional(),
    content: text().optional(),
    celltype: text().optional(),
    id: text().optional(),
    headers: text().optional(),
}).optional();

export default defineFunction({
    parameters: studentParameters,
    answer: {
        tables: list({
            courseid: int(),
            userid: int(),
            userfullname: text(),
            maxdepth: int(),
            tabledata: list({
                itemname: cell,
                leader: cell,
                weight: cell,
                grade: cell,
                range: cell,
                percentage: cell,
                lettergrade: cell,
                feedback: cell,
                contributiontocoursetotal: cell,
            }),
        }),
        warnings: warnings(),
    },
    run(parameters, call) {
        const { course, student, entries } = getGradeReport(call, parameters);

        // The maxdepth and tabledata that the answer requires are not set here, so describeTable
        // has to supply both.
        return {
            tables: [
                {
                    courseid: course.id,
                    userid: student.id,
                    userfullname: fullName(student),
                    ...describeTable(call, course.id, student.id, entries),
                },
            ],
            warnings: [],
        };
    },
});
