import type { Params } from '@angular/router';
import type { ReadingStrategy } from '@core/classes/site/types';
import type { ListedCourseRecord } from '@core/features/courses/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { COMPLETION_STATE, COMPLETION_TRACKING } from '@core/site-protocol/completion';
import type { ModuleDisplayData } from './module-delegate';
import type { TagItem } from '@core/site-protocol/tag';

/** How far the user is with an activity. */
export enum CoreCourseModuleCompletionStatus {
    COMPLETION_INCOMPLETE = COMPLETION_STATE.INCOMPLETE,
    COMPLETION_COMPLETE = COMPLETION_STATE.COMPLETE,
    COMPLETION_COMPLETE_PASS = COMPLETION_STATE.COMPLETE_PASS,
    COMPLETION_COMPLETE_FAIL = COMPLETION_STATE.COMPLETE_FAIL,
}

/** Who says that an activity is complete: nobody, the user, or the site. */
export enum CoreCourseModuleCompletionTracking {
    COMPLETION_TRACKING_NONE = COMPLETION_TRACKING.NONE,
    COMPLETION_TRACKING_MANUAL = COMPLETION_TRACKING.MANUAL,
    COMPLETION_TRACKING_AUTOMATIC = COMPLETION_TRACKING.AUTOMATIC,
}

/** How much of an activity's completion is shown. */
export enum CoreCourseCompletionMode {
    FULL = 'full',
    BASIC = 'basic',
}

/** A rule of automatic completion and how far the user is with it. */
export interface CompletionRule {
    rulename: string;
    rulevalue: { status: number; description: string };
}

export interface ModuleCompletionData {
    state: CoreCourseModuleCompletionStatus;

    /** Seconds. */
    timecompleted: number;
    overrideby: number | null;

    /** Something else in the course depends on it. */
    valueused?: boolean;
    hascompletion?: boolean;
    isautomatic?: boolean;
    istrackeduser?: boolean;
    uservisible?: boolean;
    details?: CompletionRule[];
    isoverallcomplete?: boolean;

    tracking?: CoreCourseModuleCompletionTracking;

    // Added by the app.
    courseId: number;
    cmid: number;

    /** The state is the user's own and has not reached the site. */
    offline?: boolean;
}

/** A file that belongs to a module. */
export interface ModuleContentFile extends RemoteFileInfo {
    type: string;
    filename: string;
    filepath: string;
    filesize: number;
    timemodified: number;
    timecreated: number;
    content?: string;
    sortorder: number;
    userid: number;
    author: string;
    license: string;
    tags?: TagItem[];
}

/** A module's dates, such as when it opens. */
export interface ModuleDate {
    label: string;

    /** Seconds. */
    timestamp: number;
    relativeto?: number;
    dataid?: string;
}

/** An activity or a resource of a course. */
export interface CourseModuleRecord {
    /** Id of the course module; the activity's own id is `instance`. */
    id: number;
    name: string;
    modname: string;
    modplural: string;
    modicon: string;
    purpose?: string;
    instance?: number;
    contextid?: number;
    url?: string;
    description?: string;
    visible?: number;
    uservisible?: boolean;
    availabilityinfo?: string;
    visibleoncoursepage?: number;
    indent?: number;
    onclick?: string;
    afterlink?: string;
    customdata?: string;
    noviewlink?: boolean;

    /** Who says that it is complete. */
    completion?: CoreCourseModuleCompletionTracking;
    completiondata?: ModuleCompletionData;
    downloadcontent?: number;
    dates?: ModuleDate[];
    groupmode?: number;
    contents?: ModuleContentFile[];
    contentsinfo?: {
        filescount: number;
        filessize: number;
        lastmodified: number;
        mimetypes: string[];
        repositorytype?: string;
    };

    // Added by the app.
    course: number;
    section: number;
    isStealth?: boolean;
    handlerData?: ModuleDisplayData;

    /** When the site was asked for its contents, in seconds, if that was done for others before. */
    readTime?: number;
}

/** A part of a course as the site gives it. */
export interface CourseSectionRecord {
    id: number;
    name: string;
    visible?: number;
    summary: string;
    summaryformat: number;

    /** Its number in the course. */
    section?: number;
    hiddenbynumsections?: number;
    uservisible?: boolean;
    availabilityinfo?: string;
    modules: CourseModuleRecord[];
}

/** What the site tells of a module without its contents. */
export interface ModuleBasicInfo {
    id: number;
    course: number;
    module: number;
    name: string;
    modname: string;
    instance: number;

    /** Id of the section. */
    section: number;
    sectionnum: number;
    groupmode: number;
    groupingid: number;
    completion: number;
    idnumber?: string;
    added?: number;
    visible?: number;
    grade?: number;
    scale?: string;
    gradepass?: string;
    gradecat?: number;
    advancedgrading?: { area: string; method: string }[];
    outcomes?: { id: string; name: string; scale: string }[];
}

export type ModuleGradeInfo = Pick<
    ModuleBasicInfo,
    'grade' | 'scale' | 'gradepass' | 'gradecat' | 'advancedgrading' | 'outcomes'
>;

/** A block beside a course or on the dashboard. */
export interface CourseBlock {
    instanceid: number;
    name: string;
    region: string;
    positionid: number | null;
    collapsible: boolean;
    dockable: boolean;
    weight?: number;
    visible?: boolean;
    contents?: {
        title: string;
        content: string;
        contentformat: number;
        footer: string;
        files: RemoteFileInfo[];
    };
    configs?: { name: string; value: string; type: string }[];

    /** The configuration by name, with its values read. */
    configsRecord?: Record<string, { name: string; value: unknown; type: string }>;
}

export interface ReadOptions {
    readingStrategy?: ReadingStrategy;
    siteId?: string;
}

/** What the services of activities take beside their own arguments. */
export interface ActivityWsOptions extends ReadOptions {
    /** Course module id: groups what is stored for the activity. */
    cmId?: number;
}

/** A course as some part of the app knows it: only the id is sure. */
export interface CourseAnyRecord extends Partial<Omit<ListedCourseRecord, 'id'>> {
    id: number;

    /** Whether the course page shows the dates of its activities. Older sites don't say. */
    showactivitydates?: boolean | null;
    showcompletionconditions?: boolean | null;
    courseformatoptions?: { name: string; value: unknown }[];
}

export type PageParams = Params;
