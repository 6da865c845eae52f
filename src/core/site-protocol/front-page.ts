/** What the site's front page can show, with the numbers that its setting "frontpageloggedin" lists. */
export const FRONT_PAGE_ITEMS = {
    NEWS_ITEMS: 0,
    LIST_OF_CATEGORIES: 2,
    /** Categories with their courses. */
    COMBO_LIST: 4,
    ENROLLED_COURSES: 5,
    LIST_OF_COURSE: 6,
    COURSE_SEARCH_BOX: 7,
} as const;
