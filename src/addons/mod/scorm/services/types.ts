import type { ActivityInstance } from '@core/features/course/classes/activity-service';

/** A learning package, as the site describes it. Of one that isn't open, it tells little more than the name. */
export interface ScormRecord extends ActivityInstance {
    /** Bytes; 0 when the site can't tell. */
    packagesize?: number;
    packageurl?: string;

    /** Name of the archive. */
    reference?: string;

    /** Of the archive. */
    sha1hash?: string;

    /** Of the standard that the package follows. */
    version?: string;

    /** Whether the site keeps its archives to itself. */
    protectpackagedownloads?: boolean;
    maxgrade?: number;

    /** One of `SCORM_GRADE_METHODS`. */
    grademethod?: number;

    /** One of `SCORM_COUNTED_ATTEMPTS`. */
    whatgrade?: number;

    /** 0 for any number. */
    maxattempt?: number;

    /** One of `SCORM_FORCED_ATTEMPTS`. */
    forcenewattempt?: number;
    forcecompleted?: boolean;

    /** Whether nobody gets in after the last attempt. */
    lastattemptlock?: boolean;
    displaycoursestructure?: boolean;

    /** One of `SCORM_SKIP_VIEW`. */
    skipview?: number;
    hidebrowse?: boolean;

    /** Whether one part follows the other by itself. */
    auto?: boolean;
    popup?: boolean;

    /** The part with which an attempt begins. */
    launch?: number;
    scormtype?: string;
    timeopen?: number;
    timeclose?: number;

    // Added by the app.

    /** Why it isn't open. */
    warningMessage?: string;

    /** Whether the site holds packages to the letter of the standard. */
    isStrict?: boolean;
}

/** An entry of a package: a part to open, a heading, or the table of contents itself, which has no organization. */
export interface ScormSco {
    id: number;
    organization: string;
    parent: string;
    identifier: string;

    /** A file of the package, or an address elsewhere. */
    launch: string;

    /** An "asset" says nothing about its reader. */
    scormtype: '' | 'sco' | 'asset';
    title: string;
    sortorder: number;
    extradata?: { element: string; value: string }[];
}

export type ScormValues = Record<string, string | number | null | undefined>;

export interface ScormScoUserData {
    scoid: number;

    /** What the part has saved, and what the site makes of it. */
    userdata: ScormValues;

    /** What the part finds at its start. */
    defaultdata: ScormValues;
}

/** What is known of an attempt, by the ids of the package's parts. */
export type ScormAttemptUserData = Record<number, ScormScoUserData>;

/** A part as it stands in an attempt. */
export interface ScormTocEntry extends ScormSco {
    level: number;

    /** Whether it can be opened now. */
    isOpen: boolean;

    /** One of the words of `VALID_STATUSES`. */
    status: string;
    icon: { icon: string; description: string };
}

export interface ScormTrack {
    element: string;
    value: string;
}

export interface ScormAccessInfo {
    cansavetrack?: boolean;
    canskipview?: boolean;
    canviewreport?: boolean;
}

export interface ScormAttemptSummary {
    /** On the site, from 1 on. */
    online: number[];

    /** On the device: the site lacks something of them. */
    offline: number[];
    total: number;
    lastAttempt: ScormAttemptPlace;
}

export interface ScormAttemptPlace {
    /** 0 when there is none. */
    num: number;
    offline: boolean;
}
