/** How an activity uses the groups of its course. */
export const GROUP_MODES = {
    NONE: 0,
    /** Each group sees only itself. */
    SEPARATE: 1,
    /** Each group works on its own, and sees the others. */
    VISIBLE: 2,
} as const;
