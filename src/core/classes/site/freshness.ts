import { CoreConstants } from '@core/constants';
import { CoreNetwork } from '@core/services/network';

export const UPDATE_FREQUENCY = { USUALLY: 0, OFTEN: 1, SOMETIMES: 2, RARELY: 3 } as const;

const MINUTE = 60_000;

/** Cached responses stay fresh this much longer on networks that may be slow or metered. */
const LIMITED_NETWORK_FACTOR = 1.5;

/** Milliseconds, in the order of `UPDATE_FREQUENCY`. */
export function getUpdateFrequencies(): number[] {
    const { CONFIG } = CoreConstants;

    return [
        CONFIG.cache_update_frequency_usually || 7 * MINUTE,
        CONFIG.cache_update_frequency_often || 20 * MINUTE,
        CONFIG.cache_update_frequency_sometimes || 60 * MINUTE,
        CONFIG.cache_update_frequency_rarely || 12 * 60 * MINUTE,
    ];
}

export function getExpirationDelay(
    frequencies: readonly number[],
    updateFrequency: number = UPDATE_FREQUENCY.USUALLY,
): number {
    const delay = frequencies[updateFrequency] ?? frequencies[UPDATE_FREQUENCY.USUALLY];

    return CoreNetwork.isNetworkAccessLimited() ? delay * LIMITED_NETWORK_FACTOR : delay;
}
