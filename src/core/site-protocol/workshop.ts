/** A teacher moves a workshop from one to the next. */
export enum AddonModWorkshopPhase {
    PHASE_SETUP = 10,
    PHASE_SUBMISSION = 20,
    PHASE_ASSESSMENT = 30,
    PHASE_EVALUATION = 40,
    PHASE_CLOSED = 50,
}

/** Whether a submission has a text, or files. */
export enum AddonModWorkshopSubmissionType {
    SUBMISSION_TYPE_DISABLED = 0,
    SUBMISSION_TYPE_AVAILABLE = 1,
    SUBMISSION_TYPE_REQUIRED = 2,
}

/** When people practise with examples. */
export enum AddonModWorkshopExampleMode {
    EXAMPLES_VOLUNTARY = 0,
    EXAMPLES_BEFORE_SUBMISSION = 1,
    EXAMPLES_BEFORE_ASSESSMENT = 2,
}

export enum AddonModWorkshopOverallFeedbackMode {
    DISABLED = 0,
    ENABLED_OPTIONAL = 1,
    ENABLED_REQUIRED = 2,
}

/** What a task of the plan says in `completed`. One that is still open says nothing. */
export const WORKSHOP_TASK_STATES = { DONE: '1', MISSED: '0', INFO: 'info' } as const;

/** How assessments are made: the names of the forms. */
export const WORKSHOP_STRATEGIES = ['accumulative', 'comments', 'numerrors', 'rubric'] as const;

/** What the forms call one thing that is looked at: "grade__idx_0". A level of it has a number of its own. */
export function getWorkshopFieldName(name: string, index: number, level?: number): string {
    return `${name}__idx_${index}${level === undefined ? '' : `__idy_${level}`}`;
}
