/** Path of the badges in the main menu. One of them is below it, under its hash. */
export const BADGES_PAGE_NAME = 'badges';

/** Of another person, or of a course. The router would take lists under the same path for one page. */
export const BADGES_OF_PAGE_NAME = 'badges-of';

/** Under which the pictures of badges are kept, by the badge's hash. */
export const BADGES_COMPONENT = 'AddonBadges';
