/** When the results of a choice are published. */
export const CHOICE_SHOW_RESULTS = {
    NOT: 0,
    AFTER_ANSWER: 1,
    AFTER_CLOSE: 2,
    ALWAYS: 3,
} as const;

/** Whether the results of a choice name the people. */
export const CHOICE_PUBLISH = {
    ANONYMOUS: 0,
    NAMES: 1,
} as const;
