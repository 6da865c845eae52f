/*
 * Answers true once the SCORM activity is found for the caller. The launch itself leaves no record
 * here.
 */
import { defineFunction } from '../kit/function';
import { getScormFor } from '../kit/scorm';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { scormid: int(), scoid: int().default(0) },
    answer: { status: bool(), warnings: warnings() },
    run({ scormid }, call) {
        getScormFor(call, scormid);

        return { status: true, warnings: [] };
    },
});
