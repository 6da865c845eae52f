/*
 * Holds the custom reports of the site, with their headers and a function that works out their
 * rows. The rows are computed from the site's tables when a report is read, so they follow changes
 * in enrolments and progress. Two reports are written out here; the others share the columns and
 * rows of VISITS and differ in id, name and time. canSeeReport decides who may open which.
 */
import { REPORT_CARD_SETTINGS } from '../../src/core/site-protocol/reports';
import { getProgress } from '../kit/course-records';
import { daysAgo, hoursAgo } from '../kit/clock';
import { defineTable } from '../kit/table';
import type { Site } from '../site';
import { courses, enrolments, SITE_HOME_ID } from './courses';
import { fullName, TEACHER_ID, users } from './people';

export interface Report {
    id: number;
    name: string;
    source: string;
    sourcename: string;
    timemodified: number;
    settings: Record<string, unknown>;
    /**
     * The cells of each row have to come in this same order.
     */
    headers: string[];
    /** What somebody finds in it. Cells are HTML. */
    rows: (site: Site) => (string | null)[][];
}

/**
 * The part that the visit reports have in common. It is spread into each of them, and the type
 * leaves out just the three members that each must add.
 */
const VISITS: Omit<Report, 'id' | 'name' | 'timemodified'> = {
    source: 'core_course\\reportbuilder\\datasource\\participants',
    sourcename: 'Participants',
    settings: { [REPORT_CARD_SETTINGS.SHOW_FIRST_TITLE]: 0, [REPORT_CARD_SETTINGS.VISIBLE_COLUMNS]: 2 },
    headers: ['Full name', 'Course', 'Last visit', 'Department'],
    // Gives one row for each enrolment as a student, so somebody with two courses appears twice.
    rows: site =>
        site
            .rows(enrolments)
            .where({ role: 'student' })
            .map(({ user, course, lastaccess }) => {
                const { id, department } = site.users.get(user);
                const name = fullName(site.users.get(user));

                // lastaccess is in seconds while Date takes milliseconds, hence the factor.
                // 1377993600 is shown as 2013-09-01, in UTC, and 0 as "Never". An empty department
                // becomes null.
                return [
                    `<a href="${site.url}/user/profile.php?id=${id}">${name}</a>`,
                    site.rows(courses).get(course).fullname,
                    lastaccess ? new Date(lastaccess * 1000).toISOString().slice(0, 10) : 'Never',
                    department || null,
                ];
            }),
};

/** Reports that the teacher has put together. Students see the first of them. */
export const reports = defineTable<Report>('reportbuilder_report', () => [
    {
        id: 1,
        name: 'Courses <em>at a glance</em>',
        source: 'core_course\\reportbuilder\\datasource\\courses',
        sourcename: 'Courses',
        timemodified: daysAgo(3),
        settings: { [REPORT_CARD_SETTINGS.SHOW_FIRST_TITLE]: 1, [REPORT_CARD_SETTINGS.VISIBLE_COLUMNS]: 1 },
        headers: ['Course', 'Short name', 'People', 'Progress of Maya'],
        // Lists the courses except the site home, whoever is reading.
        rows: site =>
            site
                .rows(courses)
                .all.filter(({ id }) => id !== SITE_HOME_ID)
                .map(course => {
                    // The progress is that of the user with id 2, in keeping with the column's
                    // header, not that of the reader.
                    const progress = getProgress(site, site.rows(users).get(2), course);

                    // A course without progress gives null, which differs from "0 %". A progress
                    // of 66.7 reads "67 %".
                    return [
                        course.fullname,
                        course.shortname,
                        String(site.rows(enrolments).where({ course: course.id }).length),
                        progress === null ? null : `${Math.round(progress)} %`,
                    ];
                }),
    },
    { ...VISITS, id: 2, name: 'Who was here last', timemodified: hoursAgo(5) },
    ...Array.from({ length: 21 }, (_, index) => ({
        ...VISITS,
        id: index + 3,
        name: `Visits, week ${index + 1}`,
        timemodified: daysAgo(200 - index * 7),
    })),
]);

/** Whether somebody may read a report. */
export const canSeeReport = (user: { id: number; isAdmin: boolean }, { id }: Report): boolean =>
    id === 1 || user.isAdmin || user.id === TEACHER_ID;
