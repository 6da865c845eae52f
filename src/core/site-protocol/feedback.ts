/** What separates the parts of an item's definition, and the choices in an answer of several. */
export const FEEDBACK_SEPARATORS = {
    LINE: '|',
    MULTICHOICE_TYPE: '>>>>>',
    MULTICHOICE_ADJUST: '<<<<<',
    MULTICHOICERATED_VALUE: '####',
} as const;

/** Among the options of an item: there is no choice that stands for "not selected". */
export const FEEDBACK_HIDE_NO_SELECT = 'h';

/** What an item that asks nothing tells of an answer. */
export const FEEDBACK_INFO_MODES = { RESPONSE_TIME: 1, COURSE: 2, CATEGORY: 3 } as const;

/** The site puts the time of the submission in its place. */
export const FEEDBACK_CURRENT_TIME = '__CURRENT__TIMESTAMP__';

export const FEEDBACK_TOO_FEW_RESPONSES = 'insufficientresponsesforthisgroup';

/** The field in which the answer to a captcha travels. */
export const FEEDBACK_CAPTCHA_FIELD = 'g-recaptcha-response';
