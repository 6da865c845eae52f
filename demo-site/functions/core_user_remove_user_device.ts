/*
 * Removes the caller's registrations of a device and tells whether there were any.
 */
import { devices } from '../content/devices';
import { defineFunction } from '../kit/function';
import { bool, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { uuid: text(), appid: text().default('') },
    answer: { removed: bool(), warnings: warnings() },
    run({ uuid, appid }, { site, user }) {
        // Without an app id, the uuid alone selects among the caller's devices.
        const device = { user: user.id, uuid, ...(appid && { appid }) };
        // Has to be looked up before the removal.
        const removed = !!site.rows(devices).first(device);

        site.rows(devices).remove(device);

        return { removed, warnings: [] };
    },
});
