import { type Activity, defineActivityType } from '../../kit/activities';
import { defineTable } from '../../kit/table';

/** A package whose pages tell how far their reader got. */
export interface Scorm extends Activity {
    parts: ScormPart[];
    /** Tables of contents, where there is more than one. */
    organizations?: { identifier: string; title: string }[];
    /** The name of the archive among the activity's files. */
    reference: string;
    version?: string;
    /** 0 for any number. */
    maxattempt?: number;
    /** One of `SCORM_GRADE_METHODS`. */
    grademethod?: number;
    /** One of `SCORM_COUNTED_ATTEMPTS`. */
    whatgrade?: number;
    /** One of `SCORM_FORCED_ATTEMPTS`. */
    forcenewattempt?: number;
    forcecompleted?: boolean;
    /** One of `SCORM_SKIP_VIEW`. */
    skipview?: number;
    hidebrowse?: boolean;
    /** False hides the parts from the activity's own page. */
    displaycoursestructure?: boolean;
    /** Closes the package after the last attempt. */
    lastattemptlock?: boolean;
    /** Goes on to the next part by itself. */
    auto?: boolean;
    timeopen?: number;
    timeclose?: number;
}

export interface ScormPart {
    identifier: string;
    title: string;
    /** Without one it is a heading. */
    launch?: string;
    isAsset?: boolean;
    /** The table of contents that it belongs to, if not to the first. */
    organization?: string;
    /** The heading that it stands below. */
    parent?: string;
    /** Such as "first&second". */
    prerequisites?: string;
    masteryScore?: number;
    launchData?: string;
    parameters?: string;
}

/** One value that a part has saved in an attempt. */
export interface ScormTrack {
    id: number;
    scorm: number;
    part: number;
    user: number;
    attempt: number;
    element: string;
    value: string;
    timemodified: number;
}

export const scormTracks = defineTable<ScormTrack>('scorm_scoes_track');

export const scorms = defineActivityType<Scorm>('scorm', {
    plural: 'Learning packages',
    completionRule: (_rule, scorm, user, site) => ({
        done: site
            .rows(scormTracks)
            .where({ scorm: scorm.id, user: user.id, element: 'cmi.core.lesson_status' })
            .some(({ value }) => ['completed', 'passed'].includes(value)),
        description: 'Finish the package',
    }),
    updates: ({ id }, user, since, site) => {
        const changed = site
            .rows(scormTracks)
            .where({ scorm: id, user: user.id })
            .filter(({ timemodified }) => timemodified > since);

        return changed.length ? [{ name: 'tracks', itemids: changed.map(track => track.id) }] : [];
    },
});
