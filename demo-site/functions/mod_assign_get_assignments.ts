/*
 * Describes the assignments of the requested courses, course by course. The listed assign modules
 * of a course are handed to describeAssignment, which gathers files, dates and switches and asks
 * getConfigs for the plugin settings. The content leaves many settings out, so much of the work is
 * giving absent values the form that the answer requires: 0 for a missing date or time limit, and
 * 0 or 1 for a switch.
 */
import { ASSIGN_PLUGIN_SUBTYPES, ASSIGN_REOPEN_METHODS } from '../../src/core/site-protocol/assign';
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import type { Assignment } from '../content/activities/assign';
import { getCourseFor } from '../kit/access';
import { getModules } from '../kit/activities';
import { describeFile, getAssignContext } from '../kit/assign';
import type { Call } from '../kit/call';
import { defineFunction } from '../kit/function';
import { isListed } from '../kit/modules';
import { bool, file, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        courseids: list(int()).default([]),
        capabilities: list(text()).default([]),
        includenotenrolledcourses: bool().default(false),
    },
    answer: {
        courses: list({
            id: int(),
            fullname: text(),
            shortname: text(),
            timemodified: int(),
            assignments: list({
                id: int(),
                cmid: int(),
                course: int(),
                name: text(),
                intro: text(),
                introformat: int(),
                introfiles: list(file),
                introattachments: list(file).optional(),
                duedate: int(),
                allowsubmissionsfromdate: int(),
                cutoffdate: int(),
                gradingduedate: int(),
                timelimit: int(),
                grade: int(),
                timemodified: int(),
                submissiondrafts: int(),
                requiresubmissionstatement: int(),
                submissionstatement: text().optional(),
                submissionstatementformat: int().optional(),
                teamsubmission: int(),
                preventsubmissionnotingroup: int(),
                blindmarking: int(),
                revealidentities: int(),
                markingworkflow: int(),
                maxattempts: int(),
                attemptreopenmethod: text(),
                configs: list({ plugin: text(), subtype: text(), name: text(), value: text() }),
            }),
        }),
        warnings: warnings(),
    },
    run({ courseids }, call) {
        const { site, user } = call;

        // Courses come back in the order in which their ids were sent, and no ids give no courses.
        return {
            courses: courseids.map(courseId => {
                // Looked up id by id without a catch, so a throw for one course fails the whole
                // call.
                const course = getCourseFor(site, user, courseId);

                // The filter on the type name is what makes the cast to Assignment hold, so it has
                // to come before the map. Modules that isListed turns down for this call are left
                // out as well.
                return {
                    id: course.id,
                    fullname: call.html(course.fullname),
                    shortname: course.shortname,
                    timemodified: course.timemodified,
                    assignments: getModules(site, courseId)
                        .filter(module => module.type.name === 'assign' && isListed(call, module))
                        .map(({ id, activity }) =>
                            describeAssignment(call, id, activity as Assignment, course.timemodified),
                        ),
                };
            }),
            warnings: [],
        };
    },
});

/** @param timemodified That of the course. */
function describeAssignment(call: Call, cmid: number, assignment: Assignment, timemodified: number) {
    const { site } = call;
    // Ties the assignment to its files: it selects them in the file store and begins the path that
    // goes with the intro.
    const context = getAssignContext(assignment);
    // Filters on context and component as well as area, because an area name such as 'intro' does
    // not identify one assignment.
    const getFiles = (filearea: string) =>
        site.files
            .where({ contextid: context, component: 'mod_assign', filearea })
            .map(stored => describeFile(call, stored));

    // The sign of grade carries a meaning: with a gradeScale it is the negated assignment id, so
    // assignment 12 gives -12, and otherwise it is the assignment's own grade or 0. The statement
    // and its format appear together, just when requiresubmissionstatement is 1. Without a
    // timemodified of its own, the assignment takes that of the course.
    return {
        id: assignment.id,
        cmid,
        course: assignment.course,
        name: call.html(assignment.name),
        intro: call.html(assignment.intro ?? '', `${context}/mod_assign/intro`),
        introformat: CoreTextFormat.FORMAT_HTML,
        introfiles: getFiles('intro'),
        introattachments: getFiles('introattachment'),
        duedate: assignment.duedate,
        allowsubmissionsfromdate: assignment.allowsubmissionsfromdate ?? 0,
        cutoffdate: assignment.cutoffdate ?? 0,
        gradingduedate: 0,
        timelimit: assignment.timelimit ?? 0,
        grade: assignment.gradeScale ? -assignment.id : (assignment.grade ?? 0),
        timemodified: assignment.timemodified ?? timemodified,
        submissiondrafts: Number(!!assignment.submissiondrafts),
        requiresubmissionstatement: Number(!!assignment.statement),
        ...(assignment.statement && {
            submissionstatement: assignment.statement,
            submissionstatementformat: CoreTextFormat.FORMAT_HTML,
        }),
        teamsubmission: Number(!!assignment.teamsubmission),
        preventsubmissionnotingroup: Number(!!assignment.preventsubmissionnotingroup),
        blindmarking: Number(!!assignment.blindmarking),
        revealidentities: 0,
        markingworkflow: Number(!!assignment.markingworkflow),
        maxattempts: assignment.maxattempts ?? 1,
        attemptreopenmethod: assignment.attemptreopenmethod ?? ASSIGN_REOPEN_METHODS.NONE,
        configs: getConfigs(assignment, site.hasPlugins),
    };
}

/**
 * Lists the plugins in use as one row per setting. A kind of submission that is not accepted gives
 * no rows at all, not an enabled of 0. The default for accepts applies only when it is missing as
 * a whole: without it an assignment takes text and up to three files, while { files: 2 } takes
 * files and no text.
 */
function getConfigs(
    { accepts = { text: true, files: 3 }, wordlimit = 0, filetypes = '' }: Assignment,
    hasPlugins: boolean,
) {
    const { SUBMISSION, FEEDBACK } = ASSIGN_PLUGIN_SUBTYPES;
    // Makes one row for each name and value, with the value as text because the answer declares it
    // so. { enabled: 1, wordlimit: 250 } gives two rows, with the values '1' and '250'.
    const describe = (subtype: string, plugin: string, values: Record<string, string | number>) =>
        Object.entries(values).map(([name, value]) => ({ plugin, subtype, name, value: String(value) }));

    // The wordlimitenabled is derived from the limit, so 250 gives '1' and 0 gives '0'. The
    // feedback plugins do not depend on the assignment: three are listed for each one, and 'stamp'
    // joins them on a site with plugins.
    return [
        ...(accepts.text
            ? describe(SUBMISSION, 'onlinetext', {
                  enabled: 1,
                  wordlimit,
                  wordlimitenabled: Number(!!wordlimit),
              })
            : []),
        ...(accepts.files
            ? describe(SUBMISSION, 'file', {
                  enabled: 1,
                  maxfilesubmissions: accepts.files,
                  maxsubmissionsizebytes: 0,
                  filetypeslist: filetypes,
              })
            : []),
        ...(accepts.place ? describe(SUBMISSION, 'place', { enabled: 1 }) : []),
        ...(accepts.comments ? describe(SUBMISSION, 'comments', { enabled: 1 }) : []),
        ...['comments', 'editpdf', 'file', ...(hasPlugins ? ['stamp'] : [])].flatMap(plugin =>
            describe(FEEDBACK, plugin, { enabled: 1 }),
        ),
    ];
}
