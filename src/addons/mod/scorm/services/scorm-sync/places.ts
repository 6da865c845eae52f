import { SCORM_START_TIME } from '@core/site-protocol/scorm';
import type { ScormAttemptRow, SentTrack } from '../database/offline';
import { isStatusIncomplete } from '../scorm/toc';
import { readSent, readSnapshot } from '../scorm-offline';
import type { ScormAttemptUserData } from '../types';

const STATUS = 'cmi.core.lesson_status';

/** What says where somebody is in a package, and for how long, but nothing of what they have achieved. */
const PLACE = /^cmi\.(core\.(lesson_location|exit|session_time|total_time)|suspend_data|student_preference\..+)$/;

/** What has to be known of an attempt on the device to find its place on the site. */
export interface WaitingAttempt extends Pick<ScormAttemptRow, 'attempt' | 'timecreated'> {
    isIncomplete: boolean;
}

/**
 * Whether the site's attempt is the one that was continued on the device: it has nothing but what it had then, and what
 * came from here. Otherwise somebody has gone on with it elsewhere.
 *
 * @param onlyKnown Whether what the site alone has of it doesn't count: it may have added that itself.
 */
export function canContinue(onSite: ScormAttemptUserData, attempt: ScormAttemptRow, onlyKnown = false): boolean {
    const before = readTracks(readSnapshot(attempt));
    const sent = new Set(readSent(attempt).map(({ scoid, element, value }) => `${scoid} ${element} ${value}`));
    const now = readTracks(onSite);

    const names = onlyKnown ? [...before.keys()].filter(name => now.has(name)) : [...before.keys(), ...now.keys()];

    return names.every(name => {
        const value = now.get(name) ?? '';

        return value === (before.get(name) ?? '') || sent.has(`${name} ${value}`);
    });
}

/**
 * Whether the device adds nothing but a place in the package to what the site has of an attempt. Alone, that would be an
 * unfinished attempt that nobody has made.
 *
 * @param unsent What the site doesn't have from the device.
 * @param isIncomplete Whether some part is still to be done on the device. Then parts that are done on both count once.
 */
export function isPlaceAlone(unsent: SentTrack[], onSite: ScormAttemptUserData, isIncomplete: boolean): boolean {
    const now = readTracks(onSite);

    return unsent.every(({ scoid, element, value }) =>
        element === STATUS
            ? isStatusIncomplete(value) || (isIncomplete && !isStatusIncomplete(now.get(`${scoid} ${element}`) ?? ''))
            : element === SCORM_START_TIME || PLACE.test(element),
    );
}

/**
 * The numbers of attempts that follow those on the site. They keep their order, except that one which was begun after the
 * last one comes after it, and one that isn't finished comes at the end: only there can somebody go on with it.
 *
 * @returns New numbers by old ones, as far as they differ.
 */
export function findNumbers(attempts: WaitingAttempt[], lastOnSite: number): Map<number, number> {
    const inOrder = attempts.toSorted((one, other) => one.attempt - other.attempt);
    const last = inOrder.at(-1)?.timecreated ?? 0;
    const getGroup = ({ isIncomplete, timecreated }: WaitingAttempt): number =>
        isIncomplete ? 2 : Number(timecreated > last);

    return new Map(
        inOrder
            .toSorted(
                (one, other) =>
                    getGroup(one) - getGroup(other) ||
                    (getGroup(one) === 1 ? one.timecreated - other.timecreated : one.attempt - other.attempt),
            )
            .map(({ attempt }, index): [number, number] => [attempt, lastOnSite + index + 1])
            .filter(([from, to]) => from !== to),
    );
}

/** What packages have saved, without what the site makes of it. */
function readTracks(userData: ScormAttemptUserData): Map<string, string> {
    return new Map(
        Object.values(userData).flatMap(({ scoid, userdata }) =>
            Object.entries(userdata)
                .filter(([element]) => element.includes('.'))
                .map(([element, value]): [string, string] => [`${scoid} ${element}`, String(value ?? '')]),
        ),
    );
}
