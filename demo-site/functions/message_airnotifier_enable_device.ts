/*
 * Sets the enable flag on one of the calling user's devices and answers with a warning when there
 * is no such device.
 */
import { devices } from '../content/devices';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { deviceid: int(), enable: bool() },
    answer: { success: bool(), warnings: warnings() },
    run({ deviceid, enable }, { site, user }) {
        // Searching by user as well as id makes someone else's device look the same as a missing
        // one.
        const device = site.rows(devices).first({ id: deviceid, user: user.id });
        // Without a device the flag lands on a throwaway object, so no row changes.
        Object.assign(device ?? {}, { enable });

        return {
            success: !!device,
            warnings: device ? [] : [{ warningcode: 'accessdenied', message: 'This is not your device.' }],
        };
    },
});
