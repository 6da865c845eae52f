import type { RemoteFileInfo } from '@core/services/file-helper';
import type { ReadOptions } from '@core/features/course/services/types';

/** A course that the user is in. */
export interface EnrolledCourseRecord {
    id: number;
    shortname: string;
    fullname: string;
    displayname?: string;
    idnumber?: string;
    summary: string;
    summaryformat: number;
    categoryid?: number;
    format?: string;
    visible?: number;
    showgrades?: boolean;
    lang?: string;
    enablecompletion?: boolean;
    completionhascriteria?: boolean;
    completionusertracked?: boolean;

    /** Per cent. */
    progress?: number | null;
    completed?: boolean;
    marker?: number;

    /** Seconds; 0 for none. */
    startdate?: number;
    enddate?: number;
    lastaccess?: number | null;
    timemodified?: number;
    isfavourite?: boolean;
    hidden?: boolean;
    overviewfiles?: RemoteFileInfo[];
    courseimage?: string;

    // Added by the app.
    categoryname?: string;
    navOptions?: CourseOptionFlags;
    admOptions?: CourseOptionFlags;

    /** `courseimage` under its older name. */
    courseImage?: string | false;

    /** The site's own colour for courses without a picture. */
    color?: string | null;

    /** 0 to 9, for courses without a picture. */
    colorNumber?: number;
}

/** A course as a search or a look-up gives it. */
export interface CourseDetailsRecord {
    id: number;
    fullname: string;
    displayname: string;
    shortname: string;
    categoryid: number;
    categoryname: string;
    sortorder?: number;
    summary: string;
    summaryformat: number;
    overviewfiles: RemoteFileInfo[];
    courseimage?: string;
    contacts: { id: number; fullname: string; userpictureurl?: string }[];
    enrollmentmethods: string[];
    customfields?: { name: string; shortname: string; type: string; valueraw: string; value: string }[];
    courseformatoptions?: { name: string; value: unknown }[];
    format?: string;
    startdate?: number;
    enddate?: number;
    enablecompletion?: number | boolean;
    showgrades?: number | boolean;

    /** How large an uploaded file may be. 0 for the site's own limit. */
    maxbytes?: number;
}

export type CourseInfoRecord = Omit<EnrolledCourseRecord, 'enablecompletion'> & {
    enablecompletion?: number | boolean;
    categorysortorder?: number;
    numsections?: number;
    courseformatoptions?: { name: string; value: unknown }[];
};

/** What lists of courses know of each: some come from the user's own courses, others from a search or a look-up. */
export type ListedCourseRecord = Omit<EnrolledCourseRecord, 'enablecompletion' | 'showgrades'> &
    Partial<Pick<CourseDetailsRecord, 'enablecompletion' | 'enrollmentmethods' | 'showgrades'>> & {
        /** Whether the user is in the course; nothing until the app has looked it up. */
        isEnrolled?: boolean;
    };

export interface CourseCategoryRecord {
    id: number;
    name: string;
    description: string;
    descriptionformat: number;

    /** 0 for one at the top. */
    parent: number;
    sortorder: number;
    coursecount: number;
    depth: number;
    path: string;
}

export interface EnrolmentMethodRecord {
    id: number;
    courseid: number;

    /** "self", "guest" or another way in. */
    type: string;
    name: string;
    status: boolean | string | number;
    wsfunction?: string;
}

/** The user's options in one course, by name. */
export type CourseOptionFlags = Record<string, boolean>;

export interface CoursesUserOptions {
    navOptions: Record<number, CourseOptionFlags>;
    admOptions: Record<number, CourseOptionFlags>;
}

export type CourseReadOptions = ReadOptions;

export interface MyCoursesChangedData {
    added: number[];
    removed: number[];
}

export interface MyCoursesUpdatedData {
    action: string;
    courseId?: number;
    course?: { id: number };

    /** What changed of the course, and its new value. */
    state?: string;
    value?: boolean;
}
