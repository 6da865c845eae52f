/*
 * Builds a site function that lists the activities of one type in a set of courses. Course ids
 * become modules, the modules are narrowed to the type and to what the caller gets listed, and
 * each is described by the common fields and then by those of the describe callback. The list's
 * name and the extra fields go into the declared answer as well, so the callback has to return
 * just what the fields declare.
 */
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import { enrolments } from '../content/courses';
import { getCourseFor } from './access';
import { type Activity, type ActivityType, getModules } from './activities';
import type { Call } from './call';
import { contextId } from './contexts';
import { defineFunction, type SiteFunction } from './function';
import { isListed } from './modules';
import { type Fields, int, list, text, type Value, warnings } from './types';

/**
 * Declares the function that describes all activities of a type in some courses, such as `mod_page_get_pages_by_courses`.
 *
 * @param fields What the type's activities have beside name and description.
 */
export function defineInstancesFunction<T extends Activity, F extends Fields>(
    type: ActivityType<T>,
    listName: string,
    fields: F,
    describe: (activity: T, call: Call) => Value<F>,
): SiteFunction {
    return defineFunction({
        parameters: { courseids: list(int()).default([]) },
        answer: {
            [listName]: list({
                id: int(),
                coursemodule: int(),
                course: int(),
                name: text(),
                intro: text(),
                introformat: int(),
                ...fields,
            }),
            warnings: warnings(),
        },
        run({ courseids }, call) {
            const { site, user } = call;
            // An empty list, which is also the default, stands for the courses in which the caller
            // is enrolled.
            const ids = courseids.length
                ? courseids
                : site
                      .rows(enrolments)
                      .where({ user: user.id })
                      .map(({ course }) => course);
            // Each id passes getCourseFor before its modules are read. Nothing is caught here, so
            // a course that it refuses ends the whole call instead of adding a warning. The test
            // of the type's name is what the cast to T below rests on. The callback's fields are
            // spread last and would replace common ones of the same name.
            const activities = ids
                .flatMap(id => getModules(site, getCourseFor(site, user, id).id))
                .filter(module => module.type.name === type.name && isListed(call, module))
                .map(({ id, activity }) => ({
                    id: activity.id,
                    coursemodule: id,
                    course: activity.course,
                    name: call.html(activity.name),
                    intro: call.html(activity.intro ?? '', `${contextId('module', id)}/mod_${type.name}/intro`),
                    introformat: CoreTextFormat.FORMAT_HTML,
                    ...describe(activity as T, call),
                }));

            // The computed key hides from the compiler which list this is, so the cast turns its
            // check off: a wrong entry shows only at run time.
            return { [listName]: activities, warnings: [] } as never;
        },
    });
}
