/** How far a learning plan is. */
export const PLAN_STATUS = { DRAFT: 0, ACTIVE: 1, COMPLETE: 2, WAITING_FOR_REVIEW: 3, IN_REVIEW: 4 } as const;

/** Whether somebody looks at a person's rating at the moment. */
export const USER_COMPETENCY_STATUS = { IDLE: 0, WAITING_FOR_REVIEW: 1, IN_REVIEW: 2 } as const;

/** Where the site's pages about learning plans are. */
export const LEARNING_PLANS_PATH = '/admin/tool/lp/';

/** Notifications about comments, by their names. Their context is the page of what was commented on. */
export const COMPETENCY_NOTIFICATIONS = ['competencyplancomment', 'competencyusercompcomment'];
