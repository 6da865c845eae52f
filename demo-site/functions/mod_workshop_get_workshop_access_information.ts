/*
 * Tells what the caller may do in a workshop. The flags derive from three facts: whether the
 * caller teaches it, whether the caller submits to it, and its current phase.
 */
import { AddonModWorkshopPhase } from '../../src/core/site-protocol/workshop';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';
import { getOwnSubmission, getWorkshopFor, submits, teaches } from '../kit/workshop';

export default defineFunction({
    parameters: { workshopid: int() },
    answer: {
        creatingsubmissionallowed: bool(),
        modifyingsubmissionallowed: bool(),
        assessingallowed: bool(),
        cansubmit: bool(),
        canswitchphase: bool(),
        canmanageexamples: bool(),
        canviewallsubmissions: bool(),
        canallocate: bool(),
        canoverridegrades: bool(),
        warnings: warnings(),
    },
    run({ workshopid }, call) {
        const workshop = getWorkshopFor(call, workshopid);
        const isTeacher = teaches(call, workshop);
        const canSubmit = submits(call, workshop);
        // Matches the condition under which mod_workshop_add_submission accepts work, so the two
        // should change together.
        const canChange = canSubmit && workshop.phase === AddonModWorkshopPhase.PHASE_SUBMISSION;

        // Once the caller has submitted, creating turns false while modifying stays true until the
        // phase ends. Assessing depends on the phase alone, the flags from canswitchphase on just
        // on teaching.
        return {
            creatingsubmissionallowed: canChange && !getOwnSubmission(call, workshop),
            modifyingsubmissionallowed: canChange,
            assessingallowed: workshop.phase === AddonModWorkshopPhase.PHASE_ASSESSMENT,
            cansubmit: canSubmit,
            canswitchphase: isTeacher,
            canmanageexamples: isTeacher,
            canviewallsubmissions: isTeacher,
            canallocate: isTeacher,
            canoverridegrades: isTeacher,
            warnings: [],
        };
    },
});
