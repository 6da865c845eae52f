/*
 * Defines the courses of a demo site with their categories, sections and enrolments. The catalogue
 * in the site's settings decides which courses exist, and sections and enrolments follow from that
 * choice. Sections are not written here: other modules hand them in through defineSections, and
 * the sections table collects them for the courses that the site has. Those modules have to be
 * imported before the section rows are made, or their courses stay without sections.
 */
import { daysAgo, daysAhead, hoursAgo, minutesAgo } from '../kit/clock';
import { defineTable } from '../kit/table';
import type { Site } from '../site';
import { AUDIENCE_IDS, STUDENT_ID, TEACHER_ID } from './people';

/** The course that stands for the site's own front page. */
export const SITE_HOME_ID = 1;

/** Ids of the courses, for the activities that live in them. */
export const COURSES = {
    wetlands: 2,
    weather: 3,
    photography: 4,
    bikes: 5,
    birds: 6,
    german: 7,
    statistics: 8,
    chemistry: 9,
    lectures: 10,
    cooking: 11,
    sailing: 12,
    piano: 201,
    choir: 202,
} as const;

export interface Category {
    id: number;
    name: string;
    description: string;
    /**
     * Id of the category above, or 0 at the top level.
     */
    parent: number;
    sortorder: number;
}

/**
 * The rows are made by course(), which has a default for all fields but the first three and the
 * optional ones.
 */
export interface Course {
    id: number;
    shortname: string;
    fullname: string;
    /** HTML */
    summary: string;
    /**
     * Refers to a category of the same catalogue; the site's front page has 0, which is none of
     * them.
     */
    category: number;
    format: 'site' | 'topics' | 'weeks' | 'social' | 'singleactivity' | 'shelf';
    startdate: number;
    /**
     * 0 unless the course sets an end.
     */
    enddate: number;
    visible: boolean;
    enablecompletion: boolean;
    /** Whether its page tells when activities open or are due, and what completes them. */
    showsActivityDates: boolean;
    showsConditions: boolean;
    showgrades: boolean;
    /** Shows one section at a time. */
    coursedisplay: 0 | 1;
    indentation: boolean;
    /** Number of the section that the teacher has marked as the current one. */
    marker: number;
    /** A path under `content/assets`. */
    image?: string;
    timemodified: number;
    lang: string;
    /** Ways to join it without help. */
    selfEnrolment?: { key?: string; name: string };
    /** Joined by paying, on a page of the site. */
    fee?: string;
    guestAccess?: { password?: string };
}

export interface Section {
    /** See `getSectionId`. */
    id: number;
    course: number;
    /**
     * Position within the course, counted from 0, which is the general section.
     */
    number: number;
    name: string;
    /** HTML */
    summary: string;
    visible: boolean;
    /** Opens at this time. */
    from?: number;
}

export type Role = 'student' | 'editingteacher';

export interface Enrolment {
    id: number;
    course: number;
    user: number;
    role: Role;
    timecreated: number;
    /**
     * Made up from the course id or the user id, so that the courses do not all look equally
     * recent.
     */
    lastaccess: number;
    isfavourite: boolean;
}

/** A guest whose password the site has accepted. */
export interface Guest {
    id: number;
    course: number;
    user: number;
}

/**
 * The courses of each catalogue; the front page belongs to both. A course that is defined below
 * but not listed here is filtered out and gets no sections or enrolments either.
 */
const CATALOGUES = {
    college: [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12],
    school: [1, 201, 202],
};

/**
 * The two catalogues use the same ids for different categories: 2 is Biology in the college and
 * Ensembles in the school. A course's category therefore makes sense only within its own
 * catalogue.
 */
export const categories = defineTable<Category>('course_categories', site =>
    site.settings.catalogue === 'college'
        ? [
              category(1, multilang('Sciences', 'Naturwissenschaften'), 0),
              category(2, 'Biology', 1),
              category(3, 'Earth <b>and</b> weather', 1),
              category(4, 'Languages', 0),
              category(5, 'Life and leisure', 0),
          ]
        : [category(1, 'Lessons', 0), category(2, 'Ensembles', 0)],
);

/**
 * The sort order follows the id, with wide gaps: category 3 gets 30,000.
 */
function category(id: number, name: string, parent: number): Category {
    return { id, name, description: '', parent, sortorder: id * 10_000 };
}

/**
 * All courses are built first, and the filter at the end keeps those of the site's catalogue.
 * Statistics gets the format 'shelf' only on a site with plug-ins; elsewhere the spread of false
 * adds nothing and the default 'topics' remains.
 */
export const courses = defineTable<Course>('course', site =>
    [
        course(SITE_HOME_ID, site.settings.name, site.settings.fullname, {
            category: 0,
            format: 'site',
            summary: '<p>Evening classes, field days and a good library. Welcome!</p>',
            enablecompletion: false,
        }),
        course(COURSES.wetlands, 'BIO204', 'Wetland Ecology', {
            category: 2,
            summary: '<p>Why marshes matter: water, soil, plants and birds, with a field day at the end.</p>',
            marker: 2,
            image: 'courses/wetlands.jpg',
            startdate: daysAgo(24),
            enddate: daysAhead(60),
        }),
        course(COURSES.weather, 'GEO110', 'Climate <em>and</em> Weather', {
            category: 3,
            format: 'weeks',
            summary: '<p>Ten weeks from the first cloud to the long view.</p>',
            image: 'courses/weather.jpg',
            startdate: daysAgo(17),
            enddate: daysAhead(53),
        }),
        course(COURSES.photography, 'PHOTO', 'Photography Circle', {
            category: 5,
            format: 'social',
            summary: '<p>Bring a picture, say something kind and something useful.</p>',
            image: 'courses/photography.jpg',
            enablecompletion: false,
        }),
        course(COURSES.bikes, 'BIKE1', 'Ten-Minute Bike Check', {
            category: 5,
            format: 'singleactivity',
            summary: '<p>One page to read before you ride.</p>',
            image: 'courses/bikes.jpg',
        }),
        course(COURSES.birds, 'BIRDS', 'Field Guide to Birds', {
            category: 2,
            summary: '<p>Forty habitats and five hundred entries. Look things up, or read it all winter.</p>',
            image: 'courses/birds.jpg',
        }),
        course(COURSES.german, 'DE-A1', multilang('German for Beginners', 'Deutsch für den Anfang'), {
            category: 4,
            summary: `<p>${multilang('Everyday German, in two languages.', 'Deutsch für jeden Tag, zweisprachig.')}</p>`,
            image: 'courses/german.jpg',
            showsActivityDates: false,
            showsConditions: false,
        }),
        course(COURSES.statistics, 'STAT0', multilang('Statistics Refresher', 'Statistik zum Auffrischen'), {
            ...(site.hasPlugins && { format: 'shelf' as const }),
            category: 1,
            summary: '<p>Means, spreads and honest charts.</p>',
            startdate: daysAgo(160),
            enddate: daysAgo(70),
        }),
        course(COURSES.chemistry, 'CHEM1', 'Chemistry in the Kitchen', {
            category: 1,
            summary: '<p>Starts next month.</p>',
            startdate: daysAhead(30),
            enddate: daysAhead(120),
            visible: false,
        }),
        course(COURSES.lectures, 'TALKS', 'Evening Lectures', {
            category: 5,
            summary: '<p>Open to everybody at the college: join yourself in.</p>',
            selfEnrolment: { name: 'Join in' },
        }),
        course(COURSES.cooking, 'COOK', 'Soups of the World', {
            category: 5,
            summary: '<p>Have a look without joining. The key to join is on the kitchen door.</p>',
            selfEnrolment: { name: 'With the kitchen key', key: 'ladle' },
            guestAccess: {},
        }),
        course(COURSES.sailing, 'SAIL', 'Sailing on the River', {
            category: 5,
            summary: '<p>The boats cost something, a look doesn’t: the password is on the landing stage.</p>',
            fee: '12 €',
            guestAccess: { password: 'ahoy' },
        }),
        course(COURSES.piano, 'PIANO1', 'Piano, First Year', {
            category: 1,
            summary: '<p>Two hands, ten fingers, one piece a month.</p>',
        }),
        course(COURSES.choir, 'CHOIR', 'Harbour Choir', {
            category: 2,
            format: 'weeks',
            summary: '<p>Rehearsals on Thursdays. Bring water.</p>',
        }),
    ].filter(({ id }) => CATALOGUES[site.settings.catalogue].includes(id)),
);

/**
 * Fills in the defaults: a visible course in topics that began 40 days ago and has no end. The
 * given values are spread last so that they win; a key passed as undefined would wipe out its
 * default.
 */
function course(id: number, shortname: string, fullname: string, other: Partial<Course>): Course {
    return {
        id,
        shortname,
        fullname,
        summary: '',
        category: 1,
        format: 'topics',
        startdate: daysAgo(40),
        enddate: 0,
        visible: true,
        enablecompletion: true,
        showsActivityDates: true,
        showsConditions: true,
        showgrades: true,
        coursedisplay: 0,
        indentation: true,
        marker: 0,
        timemodified: daysAgo(12),
        lang: '',
        ...other,
    };
}

/** A text in English and German, which the multi-language filter chooses from. */
export function multilang(english: string, german: string): string {
    // The spans stand side by side without a space, and each needs both its lang and the class.
    // Where the text is not filtered, both languages are shown.
    return `<span lang="en" class="multilang">${english}</span><span lang="de" class="multilang">${german}</span>`;
}

/** Section ids begin with the course's id. */
export const getSectionId = (courseId: number, number: number): number => courseId * 100 + number;

/**
 * Takes the site so that sections can differ between sites. Only the name is required; the
 * sections table fills in the rest.
 */
type SectionSource = (site: Site) => (Partial<Section> & { name: string })[];

/**
 * Shared by all sites, keyed by course id, and filled while the modules of the courses load.
 */
const sectionSources = new Map<number, SectionSource>();

/** Gives a course its sections, the general one first. */
export function defineSections(courseId: number, source: SectionSource): void {
    // A second call for the same course replaces its sections and does not add to them.
    sectionSources.set(courseId, source);
}

/**
 * The place in the source's list becomes the section's number and part of its id: the fourth
 * section of course 2 has number 3 and id 203. Ids stay unique as long as a course has no more
 * than 100 sections. A course without a source simply has none.
 */
export const sections = defineTable<Section>('course_sections', site =>
    site.rows(courses).all.flatMap(({ id }) =>
        (sectionSources.get(id)?.(site) ?? []).map((section, number) => ({
            id: getSectionId(id, number),
            course: id,
            number,
            summary: '',
            visible: true,
            ...section,
        })),
    ),
);

/**
 * No rows are given here, unlike for the other tables.
 */
export const guests = defineTable<Guest>('enrol_guest');

/**
 * The teacher teaches every course of the catalogue except the front page. The student is in all
 * but the open ones, which are left to be joined or looked at from outside. Classmates are spread
 * by a remainder: in course 2 the users 4, 7, 10 and 13 are left out, because their id plus 2 is
 * divisible by 3, so each course gets 8 of the 12. The lectures get the whole audience on top; in
 * the school catalogue that part is empty.
 */
export const enrolments = defineTable<Enrolment>('user_enrolments', site => {
    const taught = CATALOGUES[site.settings.catalogue].filter(id => id !== SITE_HOME_ID);
    // Typed as plain numbers because COURSES holds literal types, and includes would otherwise
    // refuse an arbitrary id.
    const open: number[] = [COURSES.lectures, COURSES.cooking, COURSES.chemistry, COURSES.sailing];
    const classmates = [4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15];

    // Access times use the remainder by 50 to keep the high ids of the school recent: the teacher
    // was in course 201 one hour ago, not 201. Ids are given at the very end, across all four
    // groups, so they are unique in the table.
    return [
        ...taught.map(id => enrolment(id, TEACHER_ID, 'editingteacher', hoursAgo(id % 50))),
        ...taught
            .filter(id => !open.includes(id))
            .map(id => ({
                ...enrolment(id, STUDENT_ID, 'student', id === COURSES.wetlands ? minutesAgo(50) : daysAgo(id % 50)),
                isfavourite: id === COURSES.wetlands,
            })),
        ...taught.flatMap(id =>
            classmates.filter(user => (user + id) % 3).map(user => enrolment(id, user, 'student', daysAgo(user))),
        ),
        ...taught
            .filter(id => id === COURSES.lectures)
            .flatMap(id => AUDIENCE_IDS.map(user => enrolment(id, user, 'student', daysAgo(user % 30)))),
    ].map((row, index) => ({ ...row, id: index + 1 }));
});

/**
 * Everybody joined 40 days ago and nothing is a favourite; the student's rows override the latter
 * for the wetlands course.
 */
function enrolment(courseId: number, userId: number, role: Role, lastaccess: number): Omit<Enrolment, 'id'> {
    return { course: courseId, user: userId, role, timecreated: daysAgo(40), lastaccess, isfavourite: false };
}
