/*
 * Tells what the caller may do with a SCORM activity. Teachers of its course may view the report
 * and delete responses, others may skip the view instead, and both may save tracks and see scores.
 */
import { isTeacher } from '../kit/access';
import { defineFunction } from '../kit/function';
import { getScormFor } from '../kit/scorm';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { scormid: int() },
    answer: {
        canviewreport: bool(),
        canskipview: bool(),
        cansavetrack: bool(),
        canviewscores: bool(),
        candeleteresponses: bool(),
        warnings: warnings(),
    },
    run({ scormid }, call) {
        const teaches = isTeacher(call.site, call.user, getScormFor(call, scormid).course);

        return {
            canviewreport: teaches,
            canskipview: !teaches,
            cansavetrack: true,
            canviewscores: true,
            candeleteresponses: teaches,
            warnings: [],
        };
    },
});
