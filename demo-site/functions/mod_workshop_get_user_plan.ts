/*
 * Answers with the phases of a workshop as getPlan sees them for the caller, after getWorkshopFor
 * has resolved the workshop from its id.
 */
import { defineFunction } from '../kit/function';
import { int, list, record, warnings } from '../kit/types';
import { getPlan, getWorkshopFor, phaseRecord } from '../kit/workshop';

export default defineFunction({
    parameters: { workshopid: int(), userid: int().default(0) },
    answer: { userplan: record({ phases: list(phaseRecord) }), warnings: warnings() },
    run: ({ workshopid }, call) => ({
        userplan: { phases: getPlan(call, getWorkshopFor(call, workshopid)) },
        warnings: [],
    }),
});
