import { CoreTextUtils } from '@core/services/utils/text';
import { AddonModWorkshopExampleMode, AddonModWorkshopPhase, WORKSHOP_TASK_STATES } from '@core/site-protocol/workshop';
import { formatFloat } from '@core/utils/numbers';
import type { WorkshopAccessInfo, WorkshopPhaseInfo, WorkshopPhaseTask, WorkshopRecord } from './types';

const { EXAMPLES_BEFORE_ASSESSMENT, EXAMPLES_BEFORE_SUBMISSION } = AddonModWorkshopExampleMode;

/** How much an assessment can count. */
export const ASSESSMENT_WEIGHTS = Array.from({ length: 17 }, (_, weight) => weight);

type ExampleRules = Pick<WorkshopRecord, 'examplesmode' | 'useexamples'>;

/** The tasks of all phases: what one asks for may have been done in another. */
export const getTasks = (phases: WorkshopPhaseInfo[]): WorkshopPhaseTask[] => phases.flatMap(({ tasks }) => tasks);

/** Whether somebody can hand in work here at all. The site says whether it takes some now. */
export function canSubmit(
    workshop: ExampleRules & Pick<WorkshopRecord, 'phase'>,
    access: Pick<WorkshopAccessInfo, 'canmanageexamples' | 'cansubmit'>,
    tasks: WorkshopPhaseTask[],
): boolean {
    return (
        workshop.phase > AddonModWorkshopPhase.PHASE_SETUP &&
        access.cansubmit &&
        hasPractised(workshop, EXAMPLES_BEFORE_SUBMISSION, access, tasks)
    );
}

/** Whether the examples let somebody assess others. */
export function canAssess(
    workshop: ExampleRules,
    access: Pick<WorkshopAccessInfo, 'canmanageexamples'>,
    tasks: WorkshopPhaseTask[] = [],
): boolean {
    return hasPractised(workshop, EXAMPLES_BEFORE_ASSESSMENT, access, tasks);
}

export function isTaskDone(tasks: WorkshopPhaseTask[], taskCode: string): boolean {
    return tasks.some(({ code, completed }) => code === taskCode && completed === WORKSHOP_TASK_STATES.DONE);
}

/** Writes a grade out of the highest one. Nothing where there is none. */
export function describeGrade(grade: number | null | undefined, max: number, decimals = 0): string | undefined {
    return grade == null || !max
        ? undefined
        : `${formatFloat(CoreTextUtils.roundToDecimals(grade, decimals))} / ${max}`;
}

/** The same for what assessments tell: parts of a hundred. */
export const describePart = (part: number | null | undefined, max: number, decimals?: number): string | undefined =>
    describeGrade(part == null ? undefined : (max * part) / 100, max, decimals);

function hasPractised(
    { examplesmode, useexamples }: ExampleRules,
    before: AddonModWorkshopExampleMode,
    { canmanageexamples }: Pick<WorkshopAccessInfo, 'canmanageexamples'>,
    tasks: WorkshopPhaseTask[],
): boolean {
    return !useexamples || examplesmode !== before || canmanageexamples || isTaskDone(tasks, 'examples');
}
