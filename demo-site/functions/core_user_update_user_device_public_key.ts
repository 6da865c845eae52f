/*
 * Stores a new public key on one of the caller's registered devices.
 */
import { devices } from '../content/devices';
import { defineFunction } from '../kit/function';
import { bool, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { uuid: text(), appid: text(), publickey: text() },
    answer: { status: bool(), warnings: warnings() },
    run({ uuid, appid, publickey }, { site, user }) {
        const device = site.rows(devices).first({ user: user.id, uuid, appid });
        // For an unknown device the key lands on a throwaway object, and the status turns out
        // false.
        Object.assign(device ?? {}, { publickey });

        return { status: !!device, warnings: [] };
    },
});
