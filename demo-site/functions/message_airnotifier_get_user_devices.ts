/*
 * Lists the devices that the calling user has registered for one app id.
 */
import { devices } from '../content/devices';
import { defineFunction } from '../kit/function';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { appid: text(), userid: int().default(0) },
    answer: {
        devices: list({
            id: int(),
            appid: text(),
            name: text(),
            model: text(),
            platform: text(),
            version: text(),
            pushid: text(),
            uuid: text(),
            enable: bool(),
            timecreated: int(),
            timemodified: int(),
        }),
        warnings: warnings(),
    },
    // The user and publickey are picked out of each row so that the spread does not carry them
    // into the answer. The timemodified that the answer requires is filled with timecreated.
    run: ({ appid }, { site, user }) => ({
        devices: site
            .rows(devices)
            .where({ user: user.id, appid })
            .map(({ user: _, publickey: _key, ...device }) => ({ ...device, timemodified: device.timecreated })),
        warnings: [],
    }),
});
