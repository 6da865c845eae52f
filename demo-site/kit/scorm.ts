/*
 * Answers questions about SCORM packages: whether one is open, where its file is, what a learner
 * has saved and which grade follows from it. What learners do is stored as tracks, one element and
 * value each, tied to a package, part, user and attempt. Reading a part gathers the tracks of one
 * attempt into an object; grading first reduces each attempt to a number and then combines the
 * attempts. The grade is worked out from the tracks anew each time, so it has to be updated after
 * they change.
 */
import { SCORM_COUNTED_ATTEMPTS, SCORM_GRADE_METHODS, SCORM_MODES } from '../../src/core/site-protocol/scorm';
import { type Scorm, type ScormPart, scorms, type ScormTrack, scormTracks } from '../content/activities/scorm';
import type { StoredFile } from '../content/files';
import { grades } from '../content/grades';
import type { User } from '../content/people';
import type { Site } from '../site';
import { getModuleFor } from './access';
import { getModuleId } from './activities';
import type { Call } from './call';
import { now } from './clock';
import { contextId } from './contexts';
import { refusal } from './errors';

/** The site's own entry for the whole package has the first place. */
export const getPartId = (scorm: Scorm, index: number): number => scorm.id * 100 + index + 2;

/**
 * A package that names no organizations gets a single one, titled like the package: ORG-4 for id
 * 4.
 */
export const getOrganizations = ({ id, name, organizations }: Scorm): { identifier: string; title: string }[] =>
    organizations ?? [{ identifier: `ORG-${id}`, title: name }];

/** A package that the caller may open. */
export function getScormFor({ site, user }: Call, scormId: number): Scorm {
    getModuleFor(site, user, getModuleId('scorm', scormId));

    return site.rows(scorms).get(scormId);
}

/**
 * A missing time sets no limit on that side. Both limits are inclusive: at exactly timeopen or
 * timeclose the package is open.
 */
export function requireOpen({ timeopen = 0, timeclose = Infinity }: Scorm): void {
    if (timeopen > now()) {
        throw refusal('notopenyet', 'Sorry, this activity is not available yet');
    }
    if (timeclose < now()) {
        throw refusal('expired', 'Sorry, this activity is closed and no longer available');
    }
}

export function findPackageFile(site: Site, { id, reference }: Scorm): StoredFile | undefined {
    return site.files.first({
        contextid: contextId('module', getModuleId('scorm', id)),
        filearea: 'package',
        filename: reference,
    });
}

export function countAttempts(site: Site, scorm: Scorm, userId: number): number {
    const tracks = site.rows(scormTracks).where({ scorm: scorm.id, user: userId });

    // This is the highest attempt number, not the number of different attempts: tracks of attempts
    // 1 and 3 give 3. The 0 is the result without tracks, where Math.max alone would return
    // -Infinity.
    return Math.max(0, ...tracks.map(({ attempt }) => attempt));
}

/** What a part has saved, and what the site makes of it. */
export function readPart(site: Site, scorm: Scorm, part: ScormPart, user: User, attempt: number) {
    // The part must be the very object from scorm.parts, as indexOf compares identity. In package
    // 4 the first part has id 402; an equal copy would give index -1 and so 401, the place of the
    // package's own entry.
    const tracks = site.rows(scormTracks).where({
        scorm: scorm.id,
        part: getPartId(scorm, scorm.parts.indexOf(part)),
        user: user.id,
        attempt,
    });
    const saved = Object.fromEntries(tracks.map(({ element, value }) => [element, value]));
    const status = saved['cmi.core.lesson_status'] ?? '';

    // The summary fields of userdata appear only once something is saved, as spreading a length of
    // 0 adds nothing. They come after the saved elements, and the status loses its space: "not
    // attempted" becomes "notattempted". The entry "ab-initio" in defaultdata likewise tells the
    // content that this is a first start.
    return {
        userdata: {
            ...saved,
            ...(tracks.length && {
                status: status === 'not attempted' ? 'notattempted' : status,
                score_raw: saved['cmi.core.score.raw'] ?? '',
                total_time: saved['cmi.core.total_time'] ?? '00:00:00',
            }),
            isvisible: 'true',
            ...(part.prerequisites && { prerequisites: part.prerequisites }),
        },
        defaultdata: {
            'cmi.core.student_id': user.username,
            'cmi.core.student_name': `${user.lastname}, ${user.firstname}`,
            'cmi.core.credit': 'credit',
            'cmi.core.lesson_mode': SCORM_MODES.NORMAL,
            'cmi.core.entry': tracks.length ? '' : 'ab-initio',
            'cmi.core.total_time': '00:00:00',
            'cmi.core.lesson_status': '',
            'cmi.launch_data': part.launchData ?? '',
            'cmi.student_data.mastery_score': part.masteryScore === undefined ? '' : String(part.masteryScore),
            'cmi.student_data.max_time_allowed': '',
            'cmi.student_data.time_limit_action': '',
        },
    };
}

/**
 * Reduces the tracks of one attempt to a number. Scores of 60 and 80 give 80 as HIGHEST, 70 as
 * AVERAGE and 140 as SUM. PARTS ignores scores and counts the parts that are completed or passed.
 * Parts without a score don't lower the average, and without scores these three methods give 0.
 */
function getAttemptGrade(scorm: Scorm, tracks: ScormTrack[]): number {
    const scores = tracks.filter(({ element }) => element === 'cmi.core.score.raw').map(({ value }) => Number(value));
    const sum = scores.reduce((total, score) => total + score, 0);

    switch (scorm.grademethod ?? SCORM_GRADE_METHODS.HIGHEST) {
        case SCORM_GRADE_METHODS.PARTS:
            return tracks.filter(
                ({ element, value }) => element === 'cmi.core.lesson_status' && ['completed', 'passed'].includes(value),
            ).length;
        case SCORM_GRADE_METHODS.AVERAGE:
            return scores.length ? sum / scores.length : 0;
        case SCORM_GRADE_METHODS.SUM:
            return sum;
        default:
            return Math.max(0, ...scores);
    }
}

/** Brings what somebody has reached into the gradebook. */
export function updateGrade(site: Site, scorm: Scorm, user: User): void {
    const tracks = site.rows(scormTracks).where({ scorm: scorm.id, user: user.id });
    // Attempts are numbered from 1, so index 0 stands for attempt 1. A number without tracks still
    // has its place, with a grade of 0.
    const reached = Array.from({ length: countAttempts(site, scorm, user.id) }, (_, index) =>
        getAttemptGrade(
            scorm,
            tracks.filter(({ attempt }) => attempt === index + 1),
        ),
    );
    // Reached grades of 50 and 80 give 80 as HIGHEST, 65 as AVERAGE, 50 as FIRST and 80 as LAST.
    // This needs at least one attempt with tracks: with an empty list the highest would be
    // -Infinity and the average NaN.
    const grade = {
        [SCORM_COUNTED_ATTEMPTS.HIGHEST]: Math.max(...reached),
        [SCORM_COUNTED_ATTEMPTS.AVERAGE]: reached.reduce((sum, one) => sum + one, 0) / reached.length,
        [SCORM_COUNTED_ATTEMPTS.FIRST]: reached[0],
        [SCORM_COUNTED_ATTEMPTS.LAST]: reached[reached.length - 1],
    }[scorm.whatgrade ?? SCORM_COUNTED_ATTEMPTS.HIGHEST]!;
    const cmid = getModuleId('scorm', scorm.id);

    // A package without a grade, or with 0, stays out of the gradebook.
    if (scorm.grade) {
        site.rows(grades).put(
            { cmid, user: user.id },
            { cmid, user: user.id, grade, feedback: '', timemodified: now() },
        );
    }
}
