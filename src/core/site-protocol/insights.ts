/** The site page that takes what somebody does about a prediction. */
export const INSIGHT_ACTION_PAGE = '/report/insights/action.php';
