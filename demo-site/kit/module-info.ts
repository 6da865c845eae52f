/*
 * Describes a single activity in the form that moduleInfoAnswer lays down. The caller has already
 * found the module; its activity supplies the settings, while completion tracking and the section
 * id come from helpers. Settings the content leaves out get defaults, and the fields about grades
 * appear only for activities that have a grade.
 */
import { getSectionId } from '../content/courses';
import type { Module } from './activities';
import type { Call } from './call';
import { daysAgo } from './clock';
import { getTracking } from './completion';
import { int, list, record, text, warnings } from './types';

/** What the site tells of a single activity, asked for by either of its ids. */
export const moduleInfoAnswer = {
    cm: record({
        id: int(),
        course: int(),
        module: int(),
        name: text(),
        modname: text(),
        instance: int(),
        section: int(),
        sectionnum: int(),
        groupmode: int(),
        groupingid: int(),
        completion: int(),
        idnumber: text(),
        added: int(),
        score: int(),
        indent: int(),
        visible: int(),
        visibleoncoursepage: int(),
        visibleold: int(),
        completionexpected: int(),
        showdescription: int(),
        grade: int().optional(),
        scale: text().optional(),
        gradepass: text().optional(),
        gradecat: int().optional(),
        advancedgrading: list({ area: text(), method: text().nullable() }).optional(),
        outcomes: list({ id: text(), name: text(), scale: text() }).optional(),
    }),
    warnings: warnings(),
};

/**
 * A missing or zero grade drops the whole group of grade fields, including scale and outcomes.
 * With a scale, the later spread replaces the grade by the negative activity id: activity 12 with
 * the scale Poor, Good gives grade -12 and scale "Poor,Good". The order of these spreads therefore
 * matters.
 */
export function describeModuleInfo(call: Call, module: Module) {
    const { id, type, activity } = module;

    // The module number is the thousands part of the id, so 5003 gives 5. An activity is visible
    // unless that is explicitly false, and yes or no becomes 1 or 0 because the fields are
    // integers.
    return {
        cm: {
            id,
            course: activity.course,
            module: Math.floor(id / 1000),
            name: call.html(activity.name),
            modname: type.name,
            instance: activity.id,
            section: getSectionId(activity.course, activity.section),
            sectionnum: activity.section,
            groupmode: activity.groupmode ?? 0,
            groupingid: 0,
            completion: getTracking(call.site, module),
            idnumber: '',
            added: daysAgo(60),
            score: 0,
            indent: activity.indent ?? 0,
            visible: Number(activity.visible !== false),
            visibleoncoursepage: Number(!activity.stealth),
            visibleold: 1,
            completionexpected: 0,
            showdescription: Number(!!activity.showdescription),
            ...(activity.grade && {
                grade: activity.grade,
                gradepass: String(activity.gradepass ?? 0),
                gradecat: activity.course,
                advancedgrading: activity.gradingMethod
                    ? [{ area: 'submissions', method: activity.gradingMethod }]
                    : [],
                ...(activity.gradeScale && { grade: -activity.id, scale: activity.gradeScale.join(',') }),
                ...(activity.outcomes && {
                    outcomes: activity.outcomes.map(({ id, name, scale }) => ({
                        id: String(id),
                        name: call.html(name),
                        scale: scale.join(','),
                    })),
                }),
            }),
        },
        warnings: [],
    };
}
