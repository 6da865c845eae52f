import { getClosedReason } from '@core/features/course/services/closing-date';
import { CoreTextUtils } from '@core/services/utils/text';
import { SCORM_FORCED_ATTEMPTS, SCORM_MODES, SCORM_SKIP_VIEW } from '@core/site-protocol/scorm';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModScorm } from '../../services/scorm';
import { countAttemptsLeft, getShownAttempt } from '../../services/scorm/attempts';
import { calculateScormGrade, formatGrade, getAttemptGrade, getScormGradeMethod } from '../../services/scorm/grades';
import { createToc } from '../../services/scorm/toc';
import { determineAttemptToContinue } from '../../services/scorm-helper';
import { AddonModScormOffline } from '../../services/scorm-offline';
import type { ScormAccessInfo, ScormAttemptPlace, ScormRecord, ScormSco, ScormTocEntry } from '../../services/types';

export interface ScormAttemptLine {
    num: number;
    grade: string;
    /** Whether the site lacks something of it. */
    isUnsent: boolean;

    /** Whether the site doesn't allow so many. */
    isOverMax: boolean;
}

/** A button that opens the package. */
export interface ScormDoor {
    text: string;
    mode: string;
    newAttempt: boolean;
}

/** What the user can do with a package, and has done so far. */
export interface ScormOverview {
    last: ScormAttemptPlace;

    /** The number of the attempt whose contents are shown, when a newer one waits on the device. */
    shownAttempt?: number;
    attempts: ScormAttemptLine[];
    attemptsLeft: number;
    grade: string;
    gradeMethod: string;

    /** Whether an attempt is on the device: its place on the site isn't certain. */
    hasOffline: boolean;

    /** Whether attempts wait for the one on the site to be finished. */
    isHeldBack: boolean;

    /** Why there are no doors, if the package has closed since the site could last be reached. */
    closedReason?: string;

    /** The first one is the one to take. */
    doors: ScormDoor[];
    organizations: Pick<ScormSco, 'identifier' | 'title'>[];
    getToc(organization: string): ScormTocEntry[];

    /** Whether the package opens by itself. */
    isSkipped: boolean;
}

export async function readOverview(scorm: ScormRecord, siteId: string): Promise<ScormOverview> {
    const options = { cmId: scorm.coursemodule, siteId };
    const [summary, unsent, access, scos] = await Promise.all([
        AddonModScorm.getAttemptCount(scorm.id, options),
        AddonModScormOffline.getUnsentAttempts(scorm.id, siteId),
        ignoreErrors(AddonModScorm.getAccessInformation(scorm.id, options), {} as ScormAccessInfo),
        AddonModScorm.getScos(scorm.id, options),
    ]);
    const last = await determineAttemptToContinue(scorm, summary, options);
    const [isIncomplete, userData] = await Promise.all([
        last.num > 0 && AddonModScorm.isAttemptIncomplete(scorm.id, last.num, { ...options, offline: last.offline }),
        AddonModScorm.getScormUserData(scorm.id, last.num, { ...options, offline: last.offline }),
    ]);
    const attempts = await Promise.all(
        [...new Set([...summary.online, ...summary.offline])]
            .sort((one, other) => other - one)
            .map(async num => {
                const isOffline = summary.offline.includes(num);
                // Nobody is locked out for a grade that the site can't tell.
                const data = await ignoreErrors(
                    AddonModScorm.getScormUserData(scorm.id, num, { ...options, offline: isOffline }),
                );

                const isUnsent = unsent.some(({ attempt }) => attempt === num);

                return { num, isUnsent, grade: data && getAttemptGrade(scorm, data) };
            }),
    );
    const onSite = attempts.filter(({ isUnsent }) => !isUnsent).map(({ num, grade }) => [num, grade] as const);
    const attemptsLeft = countAttemptsLeft(scorm, summary.lastAttempt.num);
    const closedReason = access.canviewreport ? undefined : getClosedReason(scorm.timeclose);
    const { skipview = SCORM_SKIP_VIEW.NEVER } = scorm;

    return {
        last,
        shownAttempt: getShownAttempt(last, summary),
        attemptsLeft,
        attempts: attempts.map(({ num, isUnsent, grade }) => ({
            num,
            isUnsent,
            isOverMax: isUnsent && !!scorm.maxattempt && num > scorm.maxattempt,
            grade: formatGrade(scorm, grade),
        })),
        grade: formatGrade(scorm, calculateScormGrade(scorm, new Map(onSite))),
        gradeMethod: getScormGradeMethod(scorm),
        hasOffline: summary.offline.length > 0,
        isHeldBack: isIncomplete && !last.offline && summary.offline.some(num => num > last.num),
        closedReason,
        doors: closedReason ? [] : findDoors(scorm, last.num, isIncomplete, attemptsLeft),
        organizations: scos
            .filter(({ parent, organization, scormtype }) => parent === '/' && !organization && !scormtype)
            .map(({ identifier, title }) => ({ identifier, title: CoreTextUtils.cleanTags(title) })),
        getToc: organization => createToc(scos, userData, organization),
        isSkipped:
            (!scorm.lastattemptlock || attemptsLeft > 0) &&
            !!access.canskipview &&
            !access.canviewreport &&
            (skipview === SCORM_SKIP_VIEW.ALWAYS || (skipview >= SCORM_SKIP_VIEW.FIRST_TIME && !last.num)),
    };
}

function findDoors(
    { hidebrowse, forcenewattempt, lastattemptlock }: ScormRecord,
    last: number,
    isIncomplete: boolean,
    attemptsLeft: number,
): ScormDoor[] {
    const open = (text: string, newAttempt = false, mode: string = SCORM_MODES.NORMAL): ScormDoor => ({
        text: `addon.mod_scorm.${text}`,
        newAttempt,
        mode,
    });
    const isForced = forcenewattempt === SCORM_FORCED_ATTEMPTS.ALWAYS;
    const preview = hidebrowse ? [] : [open('preview', false, SCORM_MODES.BROWSE)];

    if (!last) {
        return [open('startattempt'), ...preview];
    }
    if (isIncomplete) {
        return [open(isForced ? 'newattempt' : 'continueattempt', isForced), ...preview];
    }
    if (forcenewattempt && (attemptsLeft || isForced)) {
        return [open('newattempt', true), ...preview];
    }
    if (!attemptsLeft && lastattemptlock) {
        return [];
    }

    return [open('review'), ...(attemptsLeft ? [open('newattempt', true)] : [])];
}
