/*
 * Turns stored users into the plain records that answers carry. The declared records and the
 * functions that fill them belong together: a member added to one side has to be added to the
 * other, because the check of a record reports values that it doesn't declare and required ones
 * that are absent. The course form is built on top of the general one, both in its declaration and
 * in its values, so a change to the general form reaches both.
 */
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import { enrolments, multilang, type Role } from '../content/courses';
import { groups } from '../content/groups';
import { fullName, type User } from '../content/people';
import { profileValues } from '../content/profile-values';
import { getRole } from './access';
import type { Call } from './call';
import { getPictureUrl } from './people';
import { int, list, text } from './types';

/**
 * The key itself goes out as the role's `shortname`, so a student is described with roleid 5 and
 * shortname "student".
 */
const ROLES: Record<Role, { roleid: number; name: string; sortorder: number }> = {
    editingteacher: { roleid: 3, name: multilang('Teacher', 'Lehrkraft'), sortorder: 3 },
    student: { roleid: 5, name: multilang('Student', 'Mitglied'), sortorder: 5 },
};

/**
 * Optional are, among others, the members that `describeUser` leaves out for some callers or some
 * people.
 */
export const userRecord = {
    id: int(),
    username: text().optional(),
    firstname: text(),
    lastname: text(),
    fullname: text(),
    email: text().optional(),
    city: text().optional(),
    country: text().optional(),
    department: text().optional(),
    timezone: text().optional(),
    interests: text().optional(),
    description: text(),
    descriptionformat: int(),
    firstaccess: int(),
    lastaccess: int(),
    profileimageurlsmall: text(),
    profileimageurl: text(),
    customfields: list({
        type: text(),
        name: text(),
        shortname: text(),
        value: text(),
        displayvalue: text().optional(),
    }),
};

export const courseUserRecord = {
    ...userRecord,
    lastcourseaccess: int(),
    roles: list({ roleid: int(), name: text(), shortname: text(), sortorder: int() }),
    groups: list({ id: int(), name: text(), description: text(), descriptionformat: int() }),
};

/** What the site tells the caller about somebody. */
export function describeUser(call: Call, user: User) {
    const { site } = call;
    // Administrators count as the person himself, so they get the username and time zone of
    // everybody.
    const isSelf = user.id === call.user.id || call.user.isAdmin;

    // Spreading `false` or an empty text adds nothing, so a withheld member is absent, not null.
    // The custom fields are picked one by one, since their rows also hold `id` and `user`, which
    // the record doesn't declare.
    return {
        id: user.id,
        ...(isSelf && { username: user.username }),
        firstname: user.firstname,
        lastname: user.lastname,
        fullname: fullName(user),
        email: user.email,
        city: user.city,
        country: user.country,
        department: user.department,
        ...(isSelf && { timezone: user.timezone }),
        ...(user.interests && { interests: user.interests }),
        description: call.html(user.description),
        descriptionformat: CoreTextFormat.FORMAT_HTML,
        firstaccess: user.firstaccess,
        lastaccess: user.lastaccess,
        profileimageurlsmall: getPictureUrl(site, user, 'f2'),
        profileimageurl: getPictureUrl(site, user),
        customfields: site
            .rows(profileValues)
            .where({ user: user.id })
            .map(({ type, name, shortname, value, displayvalue }) => ({ type, name, shortname, value, displayvalue })),
    };
}

/** The same, with what the person is in a course. */
export function describeCourseUser(call: Call, user: User, courseId: number) {
    const { site } = call;
    const role = getRole(site, user, courseId);

    // Somebody without an enrolment in the course gets 0 as last access, and without a role an
    // empty list.
    return {
        ...describeUser(call, user),
        lastcourseaccess: site.rows(enrolments).first({ user: user.id, course: courseId })?.lastaccess ?? 0,
        roles: role ? [{ ...ROLES[role], shortname: role }] : [],
        groups: site
            .rows(groups)
            .where({ course: courseId })
            .filter(({ members }) => members.includes(user.id))
            .map(({ id, name }) => ({ id, name, description: '', descriptionformat: CoreTextFormat.FORMAT_HTML })),
    };
}

/** The people of a course, by their names. */
export function getCourseUsers({ site }: Call, courseId: number): User[] {
    // Teachers are included, as no role is asked for. Equal last names compare as 0, which lets
    // the first names decide. The sort works on a new array, so the table keeps its order.
    return site
        .rows(enrolments)
        .where({ course: courseId })
        .map(({ user }) => site.users.get(user))
        .sort((a, b) => a.lastname.localeCompare(b.lastname) || a.firstname.localeCompare(b.firstname));
}
