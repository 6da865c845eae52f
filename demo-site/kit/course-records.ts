/*
 * Builds the two descriptions of a course: one for a person who takes it, with progress and last
 * access, and one for everybody who may see it. Both start from describeNames and take the picture
 * from the overview files. Progress is worked out from the completion states at each call and
 * isn't stored here. None of these functions checks access or visibility, so the caller has to
 * pick the courses first, for example with getOwnCourses.
 */
import { COMPLETION_STATE, COMPLETION_TRACKING } from '../../src/core/site-protocol/completion';
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import { categories, enrolments, SITE_HOME_ID, type Course } from '../content/courses';
import { getFileSize, getMimeType } from '../content/files';
import { fullName, type User } from '../content/people';
import type { Site } from '../site';
import { getModules } from './activities';
import type { GuestCall } from './call';
import { getCompletionState, getTracking } from './completion';
import { contextId } from './contexts';
import { bool, file, float, int, list, record, text } from './types';

/** A course that somebody takes. */
export const enrolledCourse = record({
    id: int(),
    shortname: text(),
    fullname: text(),
    displayname: text(),
    enrolledusercount: int().optional(),
    idnumber: text(),
    visible: int(),
    summary: text(),
    summaryformat: int(),
    format: text(),
    courseimage: text().optional(),
    showgrades: bool(),
    lang: text(),
    enablecompletion: bool(),
    completionhascriteria: bool(),
    completionusertracked: bool(),
    category: int(),
    progress: float().nullable(),
    completed: bool().nullable(),
    startdate: int(),
    enddate: int(),
    marker: int(),
    lastaccess: int().nullable(),
    isfavourite: bool(),
    hidden: bool(),
    overviewfiles: list(file),
    showactivitydates: bool(),
    showcompletionconditions: bool(),
    timemodified: int(),
});

/**
 * The student is the person whose courses are listed and need not be the caller. Without an
 * enrolment the record is still built: untracked, not a favourite, and with null as last access.
 */
export function describeEnrolledCourse(call: GuestCall, course: Course, student: User) {
    const { site } = call;
    const enrolment = site.rows(enrolments).first({ course: course.id, user: student.id });
    // Null where nothing is tracked, which makes completed false below. The comparison with 100 is
    // exact, since equal counts divide to 1 without rounding.
    const progress = getProgress(site, student, course);

    // The number of enrolled users counts every role, teachers included. The hidden flag comes
    // from a preference of the student that has the course id in its name, and only the text '1'
    // sets it.
    return {
        ...describeNames(call, course),
        displayname: call.html(course.fullname),
        enrolledusercount: site.rows(enrolments).where({ course: course.id }).length,
        visible: Number(course.visible),
        courseimage: getImage(call, course)?.fileurl ?? '',
        showgrades: course.showgrades,
        lang: course.lang,
        enablecompletion: course.enablecompletion,
        completionhascriteria: course.enablecompletion,
        completionusertracked: enrolment?.role === 'student',
        category: course.category,
        progress,
        completed: progress === 100,
        marker: course.marker,
        lastaccess: enrolment?.lastaccess ?? null,
        isfavourite: !!enrolment?.isfavourite,
        hidden: student.preferences[`block_myoverview_hidden_course_${course.id}`] === '1',
        overviewfiles: getOverviewFiles(call, course),
        showactivitydates: course.showsActivityDates,
        showcompletionconditions: course.showsConditions,
        timemodified: course.timemodified,
    };
}

/** What everybody who may see a course gets to know of it. */
export const courseDetails = record({
    id: int(),
    fullname: text(),
    displayname: text(),
    shortname: text(),
    courseimage: text().optional(),
    categoryid: int(),
    categoryname: text(),
    sortorder: int(),
    summary: text(),
    summaryformat: int(),
    summaryfiles: list(file),
    overviewfiles: list(file),
    showactivitydates: bool(),
    showcompletionconditions: bool(),
    contacts: list({ id: int(), fullname: text() }),
    enrollmentmethods: list(text()),
    customfields: list({ name: text(), shortname: text(), type: text(), valueraw: text(), value: text() }),
    idnumber: text(),
    format: text(),
    showgrades: int(),
    newsitems: int(),
    startdate: int(),
    enddate: int(),
    maxbytes: int(),
    showreports: int(),
    visible: int(),
    groupmode: int(),
    groupmodeforce: int(),
    defaultgroupingid: int(),
    enablecompletion: int(),
    completionnotify: int(),
    lang: text(),
    theme: text(),
    marker: int(),
    legacyfiles: int(),
    calendartype: text(),
    timecreated: int(),
    timemodified: int(),
    requested: int(),
    cacherev: int(),
    filters: list({ filter: text(), localstate: int(), inheritedstate: int() }),
    courseformatoptions: list({ name: text(), value: text() }),
});

/**
 * Flags such as showgrades and enablecompletion are numbers in this answer but booleans in that of
 * describeEnrolledCourse. The two shapes can't stand in for each other.
 */
export function describeCourse(call: GuestCall, course: Course) {
    const { site } = call;
    // Only editing teachers become contacts; other roles aren't listed.
    const teachers = site.rows(enrolments).where({ course: course.id, role: 'editingteacher' });

    // The sort order follows the id, so course 7 gets 10007. Two values are borrowed: the start
    // date serves as time of creation, and the time of the last change as cacherev, which
    // therefore moves whenever the course is modified. The values of the format options are text,
    // even where they hold numbers.
    return {
        ...describeNames(call, course),
        displayname: call.html(course.fullname),
        courseimage: getImage(call, course)?.fileurl ?? '',
        categoryid: course.category,
        categoryname: site.rows(categories).find(course.category)?.name ?? '',
        sortorder: 10_000 + course.id,
        summaryfiles: [],
        overviewfiles: getOverviewFiles(call, course),
        showactivitydates: course.showsActivityDates,
        showcompletionconditions: course.showsConditions,
        contacts: teachers.map(({ user }) => ({ id: user, fullname: fullName(site.users.get(user)) })),
        enrollmentmethods: getEnrolmentMethods(course).map(({ type }) => type),
        customfields: [],
        showgrades: Number(course.showgrades),
        newsitems: 5,
        maxbytes: 0,
        showreports: 0,
        visible: Number(course.visible),
        groupmode: 0,
        groupmodeforce: 0,
        defaultgroupingid: 0,
        enablecompletion: Number(course.enablecompletion),
        completionnotify: 0,
        lang: course.lang,
        theme: '',
        marker: course.marker,
        legacyfiles: 0,
        calendartype: '',
        timecreated: course.startdate,
        timemodified: course.timemodified,
        requested: 0,
        cacherev: course.timemodified,
        filters: [{ filter: 'multilang', localstate: 0, inheritedstate: 1 }],
        courseformatoptions: [
            { name: 'hiddensections', value: '0' },
            { name: 'coursedisplay', value: String(course.coursedisplay) },
            { name: 'indentation', value: course.indentation ? '1' : '0' },
        ],
    };
}

/**
 * Holds the fields that both answers share, so a change here reaches both. The summary is passed
 * on together with the place of its files: for course 7, contextId gives 1000007 and the place is
 * "1000007/course/summary".
 */
function describeNames(call: GuestCall, course: Course) {
    return {
        id: course.id,
        shortname: course.shortname,
        fullname: call.html(course.fullname),
        idnumber: '',
        summary: call.html(course.summary, `${contextId('course', course.id)}/course/summary`),
        summaryformat: CoreTextFormat.FORMAT_HTML,
        format: course.format,
        startdate: course.startdate,
        enddate: course.enddate,
    };
}

/**
 * The filter has to match the context, component and area under which the files are stored; a
 * course without such files gives an empty list.
 */
function getOverviewFiles(call: GuestCall, course: Course) {
    return call.site.files
        .where({ contextid: contextId('course', course.id), component: 'course', filearea: 'overviewfiles' })
        .map(item => ({
            filename: item.filename,
            filepath: item.filepath,
            filesize: getFileSize(item),
            fileurl: call.fileUrl(item),
            timemodified: item.timemodified,
            mimetype: getMimeType(item.filename),
        }));
}

/**
 * The first overview file serves as the picture. There may be none, so callers read fileurl with
 * "?.".
 */
const getImage = (call: GuestCall, course: Course) => getOverviewFiles(call, course)[0];

/** Percentage of the tracked activities that are done; null where nothing is tracked. */
export function getProgress(site: Site, student: User, course: Course): number | null {
    const tracked = getModules(site, course.id).filter(
        module => getTracking(site, module) !== COMPLETION_TRACKING.NONE,
    );
    // Every state but INCOMPLETE counts as done, a failed activity included.
    const done = tracked.filter(module => getCompletionState(site, student, module) !== COMPLETION_STATE.INCOMPLETE);

    // Three of four tracked activities give 75. Without the test for an empty list, 0 / 0 would
    // give NaN instead of null.
    return tracked.length ? (done.length / tracked.length) * 100 : null;
}

/**
 * The id belongs to one way into one course, so it is enough to find both.
 */
export interface EnrolmentMethod {
    id: number;
    type: 'manual' | 'self' | 'guest' | 'fee';
    name: string;
}

/** The ways into a course. Their ids begin with the course's. */
export function getEnrolmentMethods({ id, selfEnrolment, guestAccess, fee }: Course): EnrolmentMethod[] {
    // The last digit stands for the type, so an id stays the same whichever other ways are open.
    // Course 12 with a fee but no self enrolment has 121 and 124. Manual enrolment is always
    // there, and the others appear only where the course sets them.
    return [
        { id: id * 10 + 1, type: 'manual', name: 'Manual enrolments' },
        ...(selfEnrolment ? [{ id: id * 10 + 2, type: 'self' as const, name: selfEnrolment.name }] : []),
        ...(guestAccess ? [{ id: id * 10 + 3, type: 'guest' as const, name: 'Guest access' }] : []),
        ...(fee ? [{ id: id * 10 + 4, type: 'fee' as const, name: `Enrolment for ${fee}` }] : []),
    ];
}

/** The courses that somebody takes or teaches. */
export function getOwnCourses(site: Site, user: User, all: Course[]): Course[] {
    // A set makes each lookup below quick and takes in repeated enrolments in the same course.
    const own = new Set(
        site
            .rows(enrolments)
            .where({ user: user.id })
            .map(({ course }) => course),
    );

    // The order of the given list is kept. The site home is left out even for somebody enrolled in
    // it, and hidden courses aren't filtered here.
    return all.filter(({ id }) => own.has(id) && id !== SITE_HOME_ID);
}
