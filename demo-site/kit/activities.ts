import { MODULE_NAMES } from '../../src/core/site-protocol/modules';
import { defineFiles, type StoredFile } from '../content/files';
import type { User } from '../content/people';
import type { Site } from '../site';
import type { GuestCall } from './call';
import { daysAgo, now } from './clock';
import { contextId } from './contexts';
import { missingRecord } from './errors';
import { defineTable, type Table } from './table';
import type { describeTags } from './tags';

/** Those of the app, and one that only a plug-in knows. */
const NAMES = [...MODULE_NAMES, 'plantlog'] as const;

export type ModuleName = (typeof NAMES)[number];

/** What all activities have. The tables of their types add the rest. */
export interface Activity {
    /** Instance id. It also makes the module id: see `getModuleId`. */
    id: number;
    course: number;
    /** Number of the section in its course. */
    section: number;
    /** Place in the section. Activities without one come last, in the order of their ids. */
    position?: number;
    name: string;
    /** HTML. Files of the area "intro" are named with the placeholder "@@PLUGINFILE@@". */
    intro?: string;
    /** Shows the description on the course page. */
    showdescription?: boolean;
    /** False hides it from students. */
    visible?: boolean;
    /** Not listed on the course page, but open to those who know its address. */
    stealth?: boolean;
    restriction?: Restriction;
    /** By the student's own hand, or as soon as all of the named things are done. */
    completion?: 'manual' | CompletionRules;
    /** One of `GROUP_MODES`. */
    groupmode?: number;
    indent?: number;
    /** The highest grade; of a scale, the number of its steps. */
    grade?: number;
    gradeScale?: string[];
    /** What else is looked at. */
    outcomes?: { id: number; name: string; scale: string[] }[];
    /** What a grade is made of, such as "rubric". */
    gradingMethod?: string;
    gradepass?: number;
    files?: ActivityFile[];
    timemodified?: number;
}

export interface CompletionRules {
    view?: true;
    grade?: true;
    passgrade?: true;
    /** Rules of the activity's own type, such as `{ completionsubmit: 1 }`. */
    [rule: string]: true | number | undefined;
}

export interface Restriction {
    /** Opens when this module is complete. */
    after?: number;
    /** Opens at this time. */
    from?: number;
    /** Not shown at all while it is closed. */
    hidden?: boolean;
}

export interface ActivityFile {
    /** "content" unless given. */
    filearea?: string;
    itemid?: number;
    filename: string;
    filepath?: string;
    /** A path under `content/assets`, or the bytes. */
    content: string | Buffer;
    timemodified?: number;
}

export interface ActivityType<T extends Activity = Activity> extends Table<T> {
    name: ModuleName;
    plural: string;
    /** Puts activities into courses. Their ids are free numbers below 1000, each type counting for itself. */
    add(source: (site: Site) => T[]): void;
    /** The files and links that the course page knows of. Files of the area "content" unless given. */
    contents?: (activity: T, call: GuestCall) => ModuleContent[];
    /** Whether somebody has done what a rule of this type asks for, and how to say it. */
    completionRule?: (rule: string, activity: T, user: User, site: Site) => { done: boolean; description: string };
    /** When it opens, closes or is due. */
    dates?: (activity: T) => { label: string; timestamp: number; dataid: string }[];
    /** What has changed since a time, besides its settings and files: entries, answers, grades. */
    updates?: (
        activity: T,
        user: User,
        since: number,
        site: Site,
    ) => { name: string; timeupdated?: number; itemids?: number[] }[];
    /** More members of the module's record. */
    moduleData?: (
        activity: T,
        call: GuestCall,
    ) => Partial<{ noviewlink: boolean; customdata: string; afterlink: string }>;
}

export interface ModuleContent {
    type: 'file' | 'url' | 'content';
    filename: string;
    filepath: string | null;
    filesize: number;
    fileurl?: string;
    content?: string;
    timecreated: number | null;
    timemodified: number | null;
    sortorder: number | null;
    mimetype?: string;
    isexternalfile?: boolean;
    userid: number | null;
    author: string | null;
    license: string | null;
    tags?: ReturnType<typeof describeTags>;
}

const types: ActivityType[] = [];

/** Declares a type of activities. Their course pages, files, completion and restrictions work at once. */
export function defineActivityType<T extends Activity>(
    name: ModuleName,
    declaration: Omit<ActivityType<T>, 'name' | 'seed' | 'add'>,
): ActivityType<T> {
    const sources: ((site: Site) => T[])[] = [];
    const type: ActivityType<T> = {
        ...defineTable<T>(name, site => sources.flatMap(source => source(site))),
        ...declaration,
        name,
        add: source => void sources.push(source),
    };
    types.push(type as unknown as ActivityType);

    return type;
}

defineFiles(site =>
    types.flatMap(type =>
        site.rows(type).all.flatMap(activity =>
            (activity.files ?? []).map((file): Omit<StoredFile, 'id'> => ({
                contextid: contextId('module', getModuleId(type.name, activity.id)),
                component: `mod_${type.name}`,
                filearea: file.filearea ?? 'content',
                itemid: file.itemid ?? (file.filearea === 'intro' ? undefined : 0),
                filepath: file.filepath ?? '/',
                filename: file.filename,
                content: file.content,
                timemodified: file.timemodified ?? activity.timemodified ?? daysAgo(30),
            })),
        ),
    ),
);

/** Module ids are the type's number in front of the instance id, so that everybody can add activities without collisions. */
export function getModuleId(name: ModuleName, instanceId: number): number {
    return (NAMES.indexOf(name) + 1) * 1000 + instanceId;
}

/** For `dates`: from when until when an activity is open. */
export function describeOpening(
    [opensId, opens]: [string, number?],
    [closesId, closes]: [string, number?],
): { label: string; timestamp: number; dataid: string }[] {
    return [
        ...(opens ? [{ label: opens > now() ? 'Opens:' : 'Opened:', timestamp: opens, dataid: opensId }] : []),
        ...(closes ? [{ label: closes > now() ? 'Closes:' : 'Closed:', timestamp: closes, dataid: closesId }] : []),
    ];
}

/** An activity at its place in a course. */
export interface Module<T extends Activity = Activity> {
    /** The course module id. */
    id: number;
    type: ActivityType<T>;
    activity: T;
}

export function findModule(site: Site, id: number): Module | undefined {
    const type = types.find(({ name }) => name === NAMES[Math.floor(id / 1000) - 1]);
    const activity = type && site.rows(type).find(id % 1000);

    return type && activity && { id, type, activity };
}

export function getModule(site: Site, id: number): Module {
    const module = findModule(site, id);

    if (!module) {
        throw missingRecord('course_modules');
    }

    return module;
}

export function getModuleOf<T extends Activity>(type: ActivityType<T>, activity: T): Module<T> {
    return { id: getModuleId(type.name, activity.id), type, activity };
}

export function getActivityType(name: string): ActivityType | undefined {
    return types.find(type => type.name === name);
}

/** Whether another activity opens when this one is complete. */
export function opensOthers(site: Site, moduleId: number): boolean {
    return types.some(type => site.rows(type).all.some(({ restriction }) => restriction?.after === moduleId));
}

/** The activities of a course, or of one of its sections, in the order of the course page. */
export function getModules(site: Site, courseId: number, section?: number): Module[] {
    return types
        .flatMap(type =>
            site
                .rows(type)
                .all.filter(({ course }) => course === courseId)
                .filter(activity => section === undefined || activity.section === section)
                .map(activity => getModuleOf(type, activity)),
        )
        .sort(
            (a, b) =>
                a.activity.section - b.activity.section ||
                (a.activity.position ?? Infinity) - (b.activity.position ?? Infinity) ||
                a.id - b.id,
        );
}
