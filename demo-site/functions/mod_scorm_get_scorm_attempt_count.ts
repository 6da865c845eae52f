/*
 * Counts the attempts of the given user at a SCORM activity. The activity is looked up for the
 * caller, who may be somebody else.
 */
import { defineFunction } from '../kit/function';
import { countAttempts, getScormFor } from '../kit/scorm';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { scormid: int(), userid: int(), ignoremissingcompletion: bool().default(false) },
    answer: { attemptscount: int(), warnings: warnings() },
    run({ scormid, userid }, call) {
        return { attemptscount: countAttempts(call.site, getScormFor(call, scormid), userid), warnings: [] };
    },
});
