/*
 * Hands out what is stored for the caller in one attempt at a SCORM activity, with an entry for
 * each part. readPart gives the values as objects, and toPairs turns them into the lists of
 * element and value that the answer declares.
 */
import { defineFunction } from '../kit/function';
import { getPartId, getScormFor, readPart, requireOpen } from '../kit/scorm';
import { int, list, text, warnings } from '../kit/types';

const toPairs = (values: Record<string, string>): { element: string; value: string }[] =>
    Object.entries(values).map(([element, value]) => ({ element, value }));

export default defineFunction({
    parameters: { scormid: int(), attempt: int() },
    answer: {
        data: list({
            scoid: int(),
            userdata: list({ element: text(), value: text() }),
            defaultdata: list({ element: text(), value: text() }),
        }),
        warnings: warnings(),
    },
    run({ scormid, attempt }, call) {
        const scorm = getScormFor(call, scormid);
        requireOpen(scorm);

        return {
            data: scorm.parts.map((part, index) => {
                // No part is skipped, not even one without anything to launch. The id comes from
                // the index as in mod_scorm_get_scorm_scoes, so entries of both answers can be
                // matched.
                const { userdata, defaultdata } = readPart(call.site, scorm, part, call.user, attempt);

                return {
                    scoid: getPartId(scorm, index),
                    userdata: toPairs(userdata),
                    defaultdata: toPairs(defaultdata),
                };
            }),
            warnings: [],
        };
    },
});
