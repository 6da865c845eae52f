/** What can be done with an element of the run-time data, and what it takes. */
export interface ElementRule {
    /** Whether packages read it, write it or both. */
    access: 'r' | 'w' | 'rw';

    /** @param isStrict Whether the site holds packages to the letter of the standard. Most are older than their readers' patience. */
    accepts?(value: string, isStrict: boolean): boolean;
}

/** So much of a text is kept where the site isn't strict, in characters. */
const ROOM = 65_536;

/**
 * Builds a check for length. The given limit holds on strict sites alone: with 255, a text of 300
 * characters is refused there with error 405 but accepted elsewhere, up to the common limit.
 */
const text =
    (length: number) =>
    (value: string, isStrict: boolean): boolean =>
        value.length <= (isStrict ? length : ROOM);

/**
 * Builds a check that is the same on strict and other sites. The pattern has to be anchored at
 * both ends, since the model stores the whole value once it matches. It must not carry the "g"
 * flag either: these expressions are shared, and test() would then go on from where the last match
 * ended.
 */
const like =
    (pattern: RegExp) =>
    (value: string): boolean =>
        pattern.test(value);

/**
 * The form is checked everywhere, the range, ends included, on strict sites alone. "-5", "80." and
 * ".5" are numbers here; an empty text, "+5" and "1e3" are not. With a range from -1 to 100, "150"
 * passes unless the site is strict.
 */
const number =
    (from: number, to: number) =>
    (value: string, isStrict: boolean): boolean =>
        /^-?(\d+\.?\d*|\.\d+)$/.test(value) && (!isStrict || (Number(value) >= from && Number(value) <= to));

/**
 * An empty score is accepted as well, and the model then compares nothing with the mastery score.
 * "0" is a non-empty text, so it is checked and counted like other numbers.
 */
const score = (value: string, isStrict: boolean): boolean => !value || number(0, 100)(value, isStrict);

const NAME = text(255);
/**
 * A single digit will do for the hours, as in "9:05:00", which a span would not accept.
 */
const TIME = like(/^\d{1,2}:\d{2}:\d{2}(\.\d{1,2})?$/);
/**
 * Needs two to four digits for the hours. Session times that pass are later added up by addTime,
 * which counts a text it can't read as zero, so a looser pattern here could lose time without an
 * error.
 */
const TIME_SPAN = like(/^\d{2,4}:\d{2}:\d{2}(\.\d{1,2})?$/);
/**
 * "not attempted" is missing on purpose of the rule: the model answers it while no status is set,
 * but a package can't write it. An empty text is refused too.
 */
const STATUS = like(/^(passed|completed|failed|incomplete|browsed)$/);
/**
 * Here "not attempted" can be written, because the model has no such default for objectives: an
 * unset one reads as empty.
 */
const OBJECTIVE_STATUS = like(/^(passed|completed|failed|incomplete|browsed|not attempted)$/);

/**
 * One object for all read-only elements, so a change to it reaches each of them. It needs no
 * check, as the model refuses the write before asking for one. The same access keeps these
 * elements out of the changes to be saved; the total time is added separately at the end of a
 * visit.
 */
const readable: ElementRule = { access: 'r' };

/** By their names, with "n" in the place of numbers. */
export const ELEMENTS: Record<string, ElementRule> = {
    'cmi.core.student_id': readable,
    'cmi.core.student_name': readable,
    'cmi.core.lesson_location': { access: 'rw', accepts: NAME },
    'cmi.core.credit': readable,
    'cmi.core.lesson_status': { access: 'rw', accepts: STATUS },
    'cmi.core.entry': readable,
    'cmi.core.score.raw': { access: 'rw', accepts: score },
    'cmi.core.score.max': { access: 'rw', accepts: score },
    'cmi.core.score.min': { access: 'rw', accepts: score },
    'cmi.core.total_time': readable,
    'cmi.core.lesson_mode': readable,
    'cmi.core.exit': { access: 'w', accepts: like(/^(time-out|suspend|logout|)$/) },
    'cmi.core.session_time': { access: 'w', accepts: TIME_SPAN },
    'cmi.suspend_data': { access: 'rw', accepts: text(4096) },
    'cmi.launch_data': readable,
    'cmi.comments': { access: 'rw', accepts: text(4096) },
    'cmi.comments_from_lms': readable,
    'cmi.objectives.n.id': { access: 'rw', accepts: NAME },
    'cmi.objectives.n.score.raw': { access: 'rw', accepts: score },
    'cmi.objectives.n.score.max': { access: 'rw', accepts: score },
    'cmi.objectives.n.score.min': { access: 'rw', accepts: score },
    'cmi.objectives.n.status': { access: 'rw', accepts: OBJECTIVE_STATUS },
    'cmi.student_data.mastery_score': readable,
    'cmi.student_data.max_time_allowed': readable,
    'cmi.student_data.time_limit_action': readable,
    'cmi.student_preference.audio': { access: 'rw', accepts: number(-1, 100) },
    'cmi.student_preference.language': { access: 'rw', accepts: NAME },
    'cmi.student_preference.speed': { access: 'rw', accepts: number(-100, 100) },
    'cmi.student_preference.text': { access: 'rw', accepts: number(-1, 1) },
    'cmi.interactions.n.id': { access: 'w', accepts: NAME },
    'cmi.interactions.n.objectives.n.id': { access: 'w', accepts: NAME },
    'cmi.interactions.n.time': { access: 'w', accepts: TIME },
    'cmi.interactions.n.type': {
        access: 'w',
        accepts: like(/^(true-false|choice|fill-in|matching|performance|sequencing|likert|numeric)$/),
    },
    'cmi.interactions.n.correct_responses.n.pattern': { access: 'w', accepts: NAME },
    'cmi.interactions.n.weighting': { access: 'w', accepts: number(-100, 100) },
    'cmi.interactions.n.student_response': { access: 'w', accepts: NAME },
    'cmi.interactions.n.result': {
        access: 'w',
        accepts: like(/^(correct|wrong|unanticipated|neutral|-?\d+(\.\d*)?|)$/),
    },
    'cmi.interactions.n.latency': { access: 'w', accepts: TIME_SPAN },
    'nav.event': { access: 'w', accepts: like(/^(continue|previous|)$/) },
};

/** The version of the data itself. */
export const DATA_VERSION = '3.4';

/** What "._children" answers. */
export const CHILDREN: Record<string, string> = {
    'cmi.core':
        'student_id,student_name,lesson_location,credit,lesson_status,entry,score,total_time,lesson_mode,exit,session_time',
    'cmi.core.score': 'raw,min,max',
    'cmi.objectives': 'id,score,status',
    'cmi.objectives.n.score': 'raw,min,max',
    'cmi.student_data': 'mastery_score,max_time_allowed,time_limit_action',
    'cmi.student_preference': 'audio,language,speed,text',
    'cmi.interactions': 'id,objectives,time,type,correct_responses,weighting,student_response,result,latency',
};

/** What has a "._count". */
export const LISTS = [
    'cmi.objectives',
    'cmi.interactions',
    'cmi.interactions.n.objectives',
    'cmi.interactions.n.correct_responses',
];
