/** The site page of a badge that somebody has got. Its parameter "hash" names it. */
export const BADGE_PAGE = '/badges/badge.php';

/** Shows the user's own badges. */
export const OWN_BADGES_PAGE = '/badges/mybadges.php';
