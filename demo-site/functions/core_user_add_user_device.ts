/*
 * Registers a device under the caller, the app and the device's uuid.
 */
import { devices } from '../content/devices';
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { list, text } from '../kit/types';

export default defineFunction({
    parameters: {
        appid: text(),
        name: text(),
        model: text(),
        platform: text(),
        version: text(),
        pushid: text(),
        uuid: text(),
        publickey: text().default(''),
    },
    answer: list(text()),
    run(device, { site, user }) {
        const { appid, uuid } = device;

        // The first argument is the key, the second the row to store. The user is taken from the
        // call, so nobody can register a device for someone else.
        site.rows(devices).put(
            { user: user.id, appid, uuid },
            { ...device, user: user.id, enable: true, timecreated: now() },
        );

        return [];
    },
});
