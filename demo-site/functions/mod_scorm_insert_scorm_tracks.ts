/*
 * Stores the values that a part of a SCORM activity reports for an attempt of the caller, then
 * updates the grade.
 */
import { scormTracks } from '../content/activities/scorm';
import { now } from '../kit/clock';
import { missingRecord } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { getPartId, getScormFor, requireOpen, updateGrade } from '../kit/scorm';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { scoid: int(), attempt: int(), tracks: list({ element: text(), value: text() }) },
    answer: { trackids: list(int()), warnings: warnings() },
    run({ scoid, attempt, tracks }, call) {
        const { site, user } = call;
        // The activity's id is what remains of the part's without the last two digits: 1203
        // belongs to activity 12. The check below is still needed, as not each number in that
        // range is the id of a part.
        const scorm = getScormFor(call, Math.floor(scoid / 100));
        requireOpen(scorm);
        if (!scorm.parts.some((_, index) => getPartId(scorm, index) === scoid)) {
            throw missingRecord('scorm_scoes');
        }

        const trackids = tracks.map(({ element, value }) => {
            const key = { scorm: scorm.id, part: scoid, user: user.id, attempt, element };

            return site.rows(scormTracks).put(key, { ...key, value, timemodified: now() }).id;
        });
        // Has to follow the loop, so that the new values are stored by then.
        updateGrade(site, scorm, user);

        return { trackids, warnings: [] };
    },
});
