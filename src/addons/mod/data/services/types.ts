import type { ActivityInstance } from '@core/features/course/classes/activity-service';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import type { RatingInfo } from '@core/features/rating/services/types';
import type { TagItem } from '@core/features/tag/services/types';
import type { FileItem } from '@core/services/file-helper';

/** A collection of entries, with the templates that its teacher wrote: see `DATA_TEMPLATES`. */
export interface DatabaseActivity extends ActivityInstance {
    comments?: boolean;

    /** Whether somebody has to approve entries. */
    approval?: boolean;
    manageapproved?: boolean;

    /** Seconds since 1970, or 0. */
    timeavailablefrom?: number;
    timeavailableto?: number;
    assessed?: number;
    scale?: number;
    [template: string]: unknown;
}

export interface DatabaseField {
    id: number;
    type: string;
    name: string;
    description: string;
    required?: boolean;

    /** The type's settings. */
    param1?: string | null;
    param2?: string | null;
}

export interface DatabaseEntryContent {
    id: number;
    recordid: number;
    fieldid: number;
    content: string | null;
    content1?: string | null;
    content2?: string | null;
    content3?: string | null;
    content4?: string | null;
    files: readonly FileItem[];
}

export interface DatabaseEntry {
    /** Below 0 where only the device has it. */
    id: number;
    userid: number;
    groupid: number;
    dataid: number;

    /** Seconds since 1970. */
    timecreated: number;
    timemodified: number;
    approved: boolean;
    canmanageentry: boolean;
    fullname: string;
    tags?: TagItem[];

    /** By the ids of the fields. */
    contents: Record<number, DatabaseEntryContent>;

    /** Its removal waits on the device. */
    deleted?: boolean;

    /** What else waits. */
    hasOffline?: boolean;
}

export interface DatabaseEntriesPage {
    entries: DatabaseEntry[];

    /** On all pages. */
    totalcount: number;
}

export interface DatabaseEntryResult {
    entry: DatabaseEntry;
    ratinginfo?: RatingInfo;

    /** Whether its texts may be in the user's language only. */
    isFiltered?: boolean;
}

export interface DatabaseAccessInfo {
    timeavailable: boolean;
    canaddentry: boolean;
    canapprove: boolean;

    /** How many entries the user has to add before those of others show. */
    entrieslefttoview?: number;
}

/** One value of an entry, as the site takes it. */
export interface DatabaseEntryFieldValue {
    fieldid: number;
    subfield: string;

    /** JSON, or nothing. */
    value: string;
}

export interface DatabaseAdvancedSearchItem {
    name: string;

    /** JSON. */
    value: string;
}

/** What is wrong with a value. */
export interface DatabaseFieldNotification {
    fieldname: string;
    notification: string;
}

export interface DatabaseEntriesOptions extends ActivityWsOptions {
    groupId?: number;

    /** One of `DATA_SORTS`, or the id of a field. */
    sort?: number;
    order?: 'ASC' | 'DESC';
    page?: number;
    perPage?: number;
}

export interface DatabaseSearchOptions extends DatabaseEntriesOptions {
    search?: string;
    advSearch?: DatabaseAdvancedSearchItem[];
}
