/*
 * Tells which menu options the caller has in each of the given courses. Ids of unknown courses are
 * left out without a warning.
 */
import { courses } from '../content/courses';
import { getRole, isTeacher } from './access';
import type { Call } from './call';
import { bool, int, list, text, warnings } from './types';

export const courseOptionsAnswer = {
    courses: list({ id: int(), options: list({ name: text(), available: bool() }) }),
    warnings: warnings(),
};

/** What the menus of some courses offer: `members` may use the first list of names, teachers both. */
export function describeOptions({ site, user }: Call, courseIds: number[], members: string[], teachers: string[]) {
    return {
        courses: courseIds
            .filter(id => site.rows(courses).find(id))
            .map(id => {
                const teacher = isTeacher(site, user, id);
                // A teacher counts as a member without a look at the role. Somebody with no role
                // still gets every name, marked as unavailable, so the list has the same length
                // for everybody.
                const member = teacher || !!getRole(site, user, id);

                return {
                    id,
                    options: [
                        ...members.map(name => ({ name, available: member })),
                        ...teachers.map(name => ({ name, available: teacher })),
                    ],
                };
            }),
        warnings: [],
    };
}
