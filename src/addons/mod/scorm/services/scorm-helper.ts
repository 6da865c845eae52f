import { CoreError } from '@core/classes/errors/error';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import type { ScormAttemptRow } from './database/offline';
import { AddonModScorm, type ScormOptions } from './scorm';
import { getLastBeforeMax } from './scorm/attempts';
import { calculateScormSize } from './scorm/package';
import { AddonModScormOffline } from './scorm-offline';
import type { ScormAttemptPlace, ScormAttemptSummary, ScormAttemptUserData, ScormRecord } from './types';

/** Asks before a large package is fetched. Rejects when the user doesn't want it. */
export async function confirmDownload(scorm: ScormRecord): Promise<void> {
    scorm.packagesize ||= await calculateScormSize(scorm);
    await CoreDomUtils.confirmDownloadSize({ size: scorm.packagesize, total: true });
}

/** The attempt in which somebody goes on, or which can be looked at. */
export async function determineAttemptToContinue(
    scorm: ScormRecord,
    attempts: ScormAttemptSummary,
    options: ScormOptions,
): Promise<ScormAttemptPlace> {
    const num = attempts.online.length;
    const offline = attempts.offline.includes(num);

    return num && (await AddonModScorm.isAttemptIncomplete(scorm.id, num, { ...options, offline }))
        ? { num, offline }
        : getLastBeforeMax(scorm, attempts);
}

/** What the site said last of an attempt, or of one before: all know the package's parts. */
export async function searchOnlineAttemptUserData(
    scormId: number,
    attempt: number,
    options: ScormOptions,
): Promise<ScormAttemptUserData> {
    try {
        return await AddonModScorm.getScormUserDataOnline(scormId, attempt, options);
    } catch (error) {
        if (attempt <= 0) {
            throw error;
        }

        return searchOnlineAttemptUserData(scormId, attempt - 1, options).catch(() => {
            throw error;
        });
    }
}

/** Brings an attempt onto the device, where packages save first. One that is there already stays as it is. */
export async function openOnDevice(
    scorm: Pick<ScormRecord, 'id' | 'course' | 'coursemodule'>,
    attempt: number,
    isNew: boolean,
    siteId: string,
): Promise<ScormAttemptRow> {
    const stored = (await AddonModScormOffline.getAttempts(scorm.id, siteId)).find(row => row.attempt === attempt);
    if (stored) {
        return stored;
    }

    // The user may have gone on with it elsewhere.
    const options = { cmId: scorm.coursemodule, readingStrategy: ReadingStrategy.PREFER_NETWORK, siteId };
    const userData = await ignoreErrors(
        isNew
            ? searchOnlineAttemptUserData(scorm.id, attempt, options)
            : AddonModScorm.getScormUserDataOnline(scorm.id, attempt, options),
    );
    if (!userData) {
        throw new CoreError(Translate.instant('addon.mod_scorm.errorcreateofflineattempt'));
    }

    return AddonModScormOffline.createNewAttempt(
        scorm,
        attempt,
        isNew ? withoutTracks(userData) : userData,
        !isNew,
        siteId,
    );
}

/** What parts find at their start, as the site told it last. */
export async function readDefaults(scorm: ScormRecord, attempt: number, siteId: string): Promise<ScormAttemptUserData> {
    const options = { cmId: scorm.coursemodule, readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };

    return ignoreErrors(searchOnlineAttemptUserData(scorm.id, attempt, options), {});
}

/** Only what the site says of the parts themselves, such as what has to be done first. */
function withoutTracks(userData: ScormAttemptUserData): ScormAttemptUserData {
    return Object.fromEntries(
        Object.entries(userData).map(([id, sco]) => [
            id,
            {
                ...sco,
                userdata: Object.fromEntries(
                    Object.entries(sco.userdata).filter(([element]) => !element.includes('.')),
                ),
            },
        ]),
    );
}
