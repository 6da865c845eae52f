/** The site page of a badge that somebody has got. Its parameter "hash" names it. */
export const BADGE_PAGE = '/badges/badge.php';
