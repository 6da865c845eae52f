/** Time zone of a user who follows the site's. */
export const SERVER_TIMEZONE = '99';

/** By this a site forbids people to change their picture. */
export const CHANGE_PICTURE_FEATURE = 'CoreUserDelegate_picture';

/** The kind of tagged things that people are, as "component/type". */
export const USER_TAG_AREA = 'core/user';
