/** By this a site switches comments off in the app. */
export const COMMENTS_FEATURE = 'NoDelegate_CoreComments';

/** The owner of comments on handed-in work, which some sites can't show to everybody. */
export const ASSIGNMENT_COMMENTS_COMPONENT = 'assignsubmission_comments';
