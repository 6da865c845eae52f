/*
 * Turns stored competencies, ratings, learning plans and evidence into the answers about them, and
 * declares the record shapes that those answers have. Only getPlanFor checks access by itself,
 * through requireCompetenciesOf; the describe functions check nothing, so a caller has to settle
 * access before describing somebody else. describeRating is the base of both kinds of plan rating,
 * and describeCompetency serves the competency of a summary as well as its related ones.
 * describeSummary returns none of the three ratings, which summaryRecord therefore has as optional
 * fields.
 */
import { LEARNING_PLANS_PATH, PLAN_STATUS } from '../../src/core/site-protocol/competency';
import {
    competencies,
    courseCompetencies,
    evidence,
    FRAMEWORK,
    learningPlans,
    PROFICIENT_GRADE,
    ratings,
    SCALE,
    type Competency,
    type LearningPlan,
} from '../content/competencies';
import { fullName, type User } from '../content/people';
import type { Site } from '../site';
import { findModule } from './activities';
import type { Call } from './call';
import { contextId } from './contexts';
import { noPermission } from './errors';
import { getPictureUrl } from './people';
import { bool, int, list, record, text } from './types';
import { defineCapabilities, can } from './access';

const SEE_OTHERS = 'competency:usercompetencyview';

// Runs on import, so the capability is defined before requireCompetenciesOf first asks for it.
defineCapabilities({ [SEE_OTHERS]: ['editingteacher'] });

const person = record({ id: int(), fullname: text(), profileimageurl: text(), profileimageurlsmall: text() });

export const competencyRecord = record({
    id: int(),
    shortname: text(),
    idnumber: text(),
    description: text(),
    descriptionformat: int(),
    competencyframeworkid: int(),
});

/**
 * A missing rating isn't a missing record: grade and proficiency are null then, and both names are
 * '-'. The status is optional because describeRating leaves it out for a course and
 * describePlanRating for a completed plan.
 */
export const ratingRecord = record({
    competencyid: int(),
    userid: int(),
    status: int().optional(),
    grade: int().nullable(),
    gradename: text(),
    proficiency: bool().nullable(),
    proficiencyname: text(),
});

export const planRecord = record({
    id: int(),
    name: text(),
    description: text(),
    userid: int(),
    status: int(),
    duedate: int(),
    template: record({ shortname: text() }).optional(),
});

export const courseModuleRecord = record({ id: int(), name: text(), url: text(), iconurl: text() });

export const summaryRecord = record({
    user: person,
    competency: record({
        competency: competencyRecord,
        comppath: record({
            ancestors: list({ id: int(), name: text() }),
            framework: record({ id: int(), name: text() }),
            pluginbaseurl: text(),
            pagecontextid: int(),
        }),
        relatedcompetencies: list(competencyRecord),
    }),
    usercompetency: ratingRecord.optional(),
    usercompetencyplan: ratingRecord.optional(),
    usercompetencycourse: ratingRecord.optional(),
    evidence: list({
        id: int(),
        descidentifier: text(),
        desca: text(),
        description: text(),
        note: text().nullable(),
        url: text().nullable(),
        gradename: text(),
        actionuser: person.optional(),
        timecreated: int(),
    }),
});

/** Refuses those who may not see how well somebody does. Without a course: in any that both are in. */
export function requireCompetenciesOf({ site, user }: Call, student: User, courseId?: number): void {
    // A course id of 0 counts as no course. Every course that has a competency is then tried, and
    // the capability in one of them is enough.
    const taught = courseId ? [courseId] : site.rows(courseCompetencies).all.map(({ course }) => course);

    // Students always pass for themselves, without a capability. With no course to try, some() is
    // false and anybody else is refused.
    if (student.id !== user.id && !taught.some(id => can(site, user, SEE_OTHERS, id))) {
        throw noPermission(SEE_OTHERS);
    }
}

export function describeCompetency(call: Call, { id, shortname, idnumber, description }: Competency) {
    return {
        id,
        shortname: call.html(shortname),
        idnumber,
        description: call.html(description),
        descriptionformat: 1,
        competencyframeworkid: FRAMEWORK.id,
    };
}

/** How well somebody does, on the whole or in a course. */
export function describeRating(site: Site, student: User, competency: number, course?: number) {
    // Grades count from 1 while SCALE counts from 0, so a grade of 2 is named by SCALE[1].
    const rating = site.rows(ratings).first({ user: student.id, competency, course });
    // Null means not rated yet and has to stay apart from false, which means rated below
    // PROFICIENT_GRADE. The names '-', 'No' and 'Yes' follow from these three cases.
    const isProficient = rating ? rating.grade >= PROFICIENT_GRADE : null;

    return {
        competencyid: competency,
        userid: student.id,
        ...(!course && { status: rating?.status ?? 0 }),
        grade: rating?.grade ?? null,
        gradename: rating ? SCALE[rating.grade - 1] : '-',
        proficiency: isProficient,
        proficiencyname: isProficient === null ? '-' : isProficient ? 'Yes' : 'No',
    };
}

/**
 * The template key is left out altogether for a plan without one, since spreading undefined adds
 * nothing.
 */
export function describePlan(call: Call, { id, name, description, user, status, duedate, template }: LearningPlan) {
    return {
        id,
        name: call.html(name),
        description: call.html(description),
        userid: user,
        status,
        duedate,
        ...(template && { template: { shortname: template } }),
    };
}

/** A rating of a plan: a completed one keeps that of its last day. */
export function describePlanRating(site: Site, plan: LearningPlan, competency: number) {
    // The status is taken off here because a completed plan's rating goes out without it; the
    // underscore only receives the unwanted value.
    const { status: _, ...rating } = describeRating(site, site.users.get(plan.user), competency);

    // Exactly one of the two keys is returned, so the key itself tells whether the plan is
    // complete. Callers can spread the result into a larger answer.
    return plan.status === PLAN_STATUS.COMPLETE
        ? { usercompetencyplan: rating }
        : { usercompetency: describeRating(site, site.users.get(plan.user), competency) };
}

/** A plan that the caller may see. */
export function getPlanFor(call: Call, planId: number): LearningPlan {
    // The plan has to be read before the check, since its owner decides who may see it. No course
    // is passed on, so a teacher needs the capability in just one course with competencies.
    const plan = call.site.rows(learningPlans).get(planId);
    requireCompetenciesOf(call, call.site.users.get(plan.user));

    return plan;
}

export function describeCourseModules(call: Call, moduleIds: number[]) {
    const { site } = call;

    // Keeps the order of the ids. An id for which no module is found becomes an empty list, which
    // flatMap drops: of [3, 99] with only 3 known, one record remains.
    return moduleIds
        .flatMap(id => findModule(site, id) ?? [])
        .map(({ id, activity, type }) => ({
            id,
            name: call.html(activity.name),
            url: `${site.url}/mod/${type.name}/view.php?id=${id}`,
            iconurl: `${site.url}/theme/image.php/tavisk/${type.name}/1/monologo`,
        }));
}

/** A competency with all that is known of it and somebody. */
export function describeSummary(call: Call, student: User, competencyId: number) {
    const { site } = call;
    const competency = site.rows(competencies).get(competencyId);
    // Shared by the student and by the authors of evidence, so that both have the shape of the
    // person record.
    const describePerson = (user: User) => ({
        id: user.id,
        fullname: fullName(user),
        profileimageurl: getPictureUrl(site, user),
        profileimageurlsmall: getPictureUrl(site, user, 'f2'),
    });

    // The ancestors come from a lookup of the direct parent alone. Evidence has its gaps filled to
    // fit summaryRecord: a missing note becomes null, a missing grade is named '-', and actionuser
    // appears only where an author is stored. A grade of 3 is named by SCALE[2], as in
    // describeRating.
    return {
        user: describePerson(student),
        competency: {
            competency: describeCompetency(call, competency),
            comppath: {
                ancestors: site
                    .rows(competencies)
                    .where({ id: competency.parent })
                    .map(({ id, shortname }) => ({ id, name: call.html(shortname) })),
                framework: FRAMEWORK,
                pluginbaseurl: site.url + LEARNING_PLANS_PATH.replace(/\/$/, ''),
                pagecontextid: contextId('system'),
            },
            relatedcompetencies: competency.related.map(id =>
                describeCompetency(call, site.rows(competencies).get(id)),
            ),
        },
        evidence: site
            .rows(evidence)
            .where({ user: student.id, competency: competencyId })
            .map(({ id, identifier, parameter, description = '', note, grade, author, timecreated }) => ({
                id,
                descidentifier: identifier,
                desca: call.html(parameter),
                description: call.html(description),
                note: note ?? null,
                url: null,
                gradename: grade ? SCALE[grade - 1] : '-',
                ...(author && { actionuser: describePerson(site.users.get(author)) }),
                timecreated,
            })),
    };
}
