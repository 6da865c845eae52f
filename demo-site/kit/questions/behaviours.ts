import { adaptive, adaptiveNoPenalty } from './behaviours/adaptive';
import { deferredCbm, deferredFeedback } from './behaviours/deferred';
import { deferredSource } from './behaviours/deferred-source';
import { immediateCbm, immediateFeedback } from './behaviours/immediate';
import { informationItem } from './behaviours/information-item';
import { interactive } from './behaviours/interactive';
import { manualGraded } from './behaviours/manual-graded';
import { type BehaviourName, type Response, SOURCE_BEHAVIOUR } from './question';
import type { Outcome, Slot } from './slot';

/** How the site reacts to answers: at once, after the attempt, as often as one likes. */
export interface Behaviour {
    /** Fields and buttons beside the question's own. */
    fields: Record<string, RegExp>;
    /** Their HTML. */
    render?: (slot: Slot, prefix: string, response: Response) => string;
    /** What follows from an answer or a button. Nothing when all stays as it is. */
    process: (slot: Slot, response: Response, extra: Response) => Outcome | undefined;
    /** What follows from the end of the attempt. */
    finish: (slot: Slot) => Outcome;
}

export const BEHAVIOURS: Record<BehaviourName, Behaviour> = {
    adaptive,
    adaptivenopenalty: adaptiveNoPenalty,
    deferredcbm: deferredCbm,
    deferredfeedback: deferredFeedback,
    [SOURCE_BEHAVIOUR]: deferredSource,
    immediatecbm: immediateCbm,
    immediatefeedback: immediateFeedback,
    informationitem: informationItem,
    interactive,
    interactivecountback: interactive,
    manualgraded: manualGraded,
};
