/** Path of the badges in the main menu. One of them is below it, under its hash. */
export const BADGES_PAGE_NAME = 'badges';

/** Under which the pictures of badges are kept, by the badge's hash. */
export const BADGES_COMPONENT = 'AddonBadges';
