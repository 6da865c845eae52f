import type { ActivityInstance } from '@core/features/course/classes/activity-service';
import type { RatingInfo } from '@core/features/rating/services/types';
import type { TagItem } from '@core/site-protocol/tag';
import type { RemoteFileInfo } from '@core/services/file-helper';

export interface GlossaryRecord extends ActivityInstance {
    canaddentry?: number | boolean;
    browsemodes?: string[];
    displayformat?: string;
    allowcomments?: number | boolean;
    allowduplicatedentries?: number | boolean;
    usedynalink?: number | boolean;
    assessed?: number;
    scale?: number;
}

export interface GlossaryEntry {
    id: number;
    glossaryid: number;
    userid: number;
    userfullname: string;
    userpictureurl?: string;
    concept: string;

    /** Markup. */
    definition: string;
    definitioninlinefiles?: RemoteFileInfo[];
    attachments?: RemoteFileInfo[];

    /** Seconds since 1970. */
    timecreated: number;
    timemodified: number;
    usedynalink: boolean;
    casesensitive: boolean;
    fullmatch: boolean;
    approved: boolean;
    tags?: TagItem[];

    /** In the list by categories. */
    categoryname?: string;
}

export interface GlossaryEntriesPage {
    /** How many there are on all pages. */
    count: number;
    entries: GlossaryEntry[];
}

export interface GlossaryEntryResult {
    entry: GlossaryEntry;
    ratinginfo?: RatingInfo;
    permissions?: { candelete: boolean; canupdate: boolean };

    /** Where in the list of all entries it was found, when the site couldn't be asked for it. */
    from?: number;
}

export interface GlossaryCategory {
    id: number;
    name: string;
}
