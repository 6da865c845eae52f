/*
 * Turns H5P result statements into stored attempts and gradebook rows, and describes stored
 * attempts for callers. An address in a statement is resolved to an activity first; addAttempt
 * then stores the statements as one attempt and works out the grade anew from what the table
 * holds. The gradebook and the described attempts share one choice of the attempt that counts, so
 * the two agree. The checks of the agent and of the reviewer stand apart: addAttempt and
 * describeUserAttempts call neither, so their callers have to do it first.
 */
import { H5P_GRADE_METHODS } from '../../src/core/site-protocol/h5p';
import {
    getGradeMethod,
    type H5PActivity,
    h5pActivities,
    type H5PAnswer,
    type H5PAttempt,
    h5pAttempts,
} from '../content/activities/h5pactivity';
import { grades } from '../content/grades';
import type { User } from '../content/people';
import type { Site } from '../site';
import { getModuleFor, isTeacher } from './access';
import { getModuleId } from './activities';
import type { Call } from './call';
import { now } from './clock';
import { readContextId } from './contexts';
import { invalidParameter, refusal } from './errors';
import { bool, int, list, record, text } from './types';

/** What H5P libraries say of a result. */
export interface Statement {
    /**
     * Optional, as the statement comes from outside; one without an account does not pass
     * requireOwnAgent.
     */
    actor: { account?: { name: unknown; homePage: string } };
    object: {
        id: string;
        definition?: {
            description?: Record<string, string>;
            interactionType?: string;
            choices?: { id: string; description: Record<string, string> }[];
            /**
             * Only the first pattern is read, by readAnswer.
             */
            correctResponsesPattern?: string[];
        };
    };
    result?: {
        score?: { raw?: number; max?: number };
        /**
         * Read as seconds alone, in the form PT83.6S.
         */
        duration?: string;
        success?: boolean;
        response?: string;
    };
}

/** An activity that the caller may open. */
export function getH5PActivityFor({ site, user }: Call, id: number): H5PActivity {
    // The result is dropped: the call stands here as the access check, and has to come before the
    // row is handed out.
    getModuleFor(site, user, getModuleId('h5pactivity', id));

    return site.rows(h5pActivities).get(id);
}

/** The activity that an address in statements and states names. */
export function getActivityOfIri(call: Call, iri: string): H5PActivity {
    // Without a match the context is undefined and becomes NaN. Where no context can be read from
    // the number, the level stays undefined too, and the check below refuses the address.
    const [, context] = /\/xapi\/activity\/(\d+)/.exec(iri) ?? [];
    const { level, instanceId = 0 } = readContextId(Number(context)) ?? {};
    if (!iri.startsWith(call.site.url) || level !== 'module') {
        throw invalidParameter('The activity is none of this site.');
    }

    // The last three digits of the module's id are taken as the activity's id: 12007 would give 7.
    // This holds only while getModuleId puts the activity there and activity ids stay below 1000.
    return getH5PActivityFor(call, instanceId % 1000);
}

/** Nobody sends results of others. */
export function requireOwnAgent({ site, user }: Call, { account }: Statement['actor']): void {
    // The comparison is strict, so the name has to have the type of the user's id as well as its
    // value. A missing account fails at the first half already.
    if (account?.name !== user.id || account.homePage !== site.url) {
        throw refusal('invalidagent', 'The results are those of somebody else');
    }
}

/**
 * The first statement tells of the whole attempt, those behind it of its parts. A lone statement
 * serves as both, so that the attempt still has one answer. The list must not be empty, as the
 * first entry is read unchecked.
 */
export function addAttempt({ site, user }: Call, activity: H5PActivity, [main, ...parts]: Statement[]): void {
    const attempts = site.rows(h5pAttempts).where({ activity: activity.id, user: user.id });
    // PT83.6S gives 83.6, which is stored as 84 seconds. A missing duration is stored as 0.
    const [, seconds] = /PT([\d.]+)S/.exec(main.result?.duration ?? '') ?? [];

    // The earlier attempts were read before this row is added, so the number counts from 1: after
    // two stored attempts the new one is the third. The result's own word on success goes first;
    // only when it has none are the points compared.
    site.rows(h5pAttempts).add({
        activity: activity.id,
        user: user.id,
        attempt: attempts.length + 1,
        ...readScore(main),
        duration: Math.round(Number(seconds ?? 0)),
        success: main.result?.success ?? readScore(main).rawscore === readScore(main).maxscore,
        timecreated: now(),
        answers: (parts.length ? parts : [main]).map(readAnswer),
    });
    // Has to follow the add, since updateGrade reads the attempts from the table again and would
    // miss this one.
    updateGrade(site, activity, user);
}

/** Brings what somebody has reached into the gradebook. */
function updateGrade(site: Site, activity: H5PActivity, user: User): void {
    const attempts = site.rows(h5pAttempts).where({ activity: activity.id, user: user.id });
    const scored = findScored(activity, attempts);
    // The average needs all attempts, the other methods the single one that findScored picks.
    // Where it picks none the list is empty, and no grade is written below.
    const counted = getGradeMethod(activity) === H5P_GRADE_METHODS.AVERAGE ? attempts : scored ? [scored] : [];
    const cmid = getModuleId('h5pactivity', activity.id);

    if (activity.grade && counted.length) {
        // The mean is taken of the shares, not of the points. With 3 of 4 and 1 of 2 it is (0.75 +
        // 0.5) / 2 = 0.625, so an activity graded up to 10 gives 6.25.
        const share = counted.reduce((sum, { rawscore, maxscore }) => sum + rawscore / maxscore, 0) / counted.length;
        const grade = activity.grade * share;
        site.rows(grades).put(
            { cmid, user: user.id },
            { cmid, user: user.id, grade, feedback: '', timemodified: now() },
        );
    }
}

/**
 * A missing score is read as 0 of 0, so that the row has numbers in both places.
 */
const readScore = ({ result }: Statement) => ({
    rawscore: result?.score?.raw ?? 0,
    maxscore: result?.score?.max ?? 0,
});

/**
 * Each field of the definition has a default, so a statement without one still becomes an answer:
 * of type other, with an empty description and no options.
 */
function readAnswer(statement: Statement): H5PAnswer {
    const {
        description = {},
        interactionType = 'other',
        choices = [],
        correctResponsesPattern = [],
    } = statement.object.definition ?? {};
    const expected = correctResponsesPattern[0] ?? '';
    const given = statement.result?.response ?? '';
    // Several ids come as one text. If '0[,]2' is expected and '0[,]1' given, choice 0 is correct
    // and chosen, 1 only chosen and 2 only correct.
    const split = (ids: string): string[] => ids.split('[,]');

    // A fill-in has no choices to list, so one option is made up for its gap. There the whole
    // texts are compared, capitals included, without splitting them.
    return {
        ...readScore(statement),
        description: Object.values(description)[0] ?? '',
        interactiontype: interactionType,
        options:
            interactionType === 'fill-in'
                ? [{ id: '0', description: 'Gap 1', isCorrect: given === expected, isChosen: true, expected, given }]
                : choices.map(choice => ({
                      id: choice.id,
                      description: Object.values(choice.description)[0],
                      isCorrect: split(expected).includes(choice.id),
                      isChosen: split(given).includes(choice.id),
                  })),
    };
}

/**
 * The fields have to match what describeAttempt returns. Those marked optional may be absent, as
 * scaled is there.
 */
export const attemptFields = {
    id: int(),
    h5pactivityid: int(),
    userid: int(),
    timecreated: int(),
    timemodified: int(),
    attempt: int(),
    rawscore: int(),
    maxscore: int(),
    duration: int(),
    completion: int().optional(),
    success: int().nullable().optional(),
    scaled: int().optional(),
};

/**
 * The scored part is optional because describeUserAttempts leaves it out when no single attempt
 * counts.
 */
export const userAttempts = {
    userid: int(),
    attempts: list(attemptFields),
    scored: record({ title: text(), grademethod: text(), attempts: list(attemptFields) }).optional(),
};

/**
 * An attempt is stored with one time only, which serves for creation and change alike. Success
 * turns from a boolean into 1 or 0, as the field is a number.
 */
export function describeAttempt(attempt: H5PAttempt) {
    return {
        id: attempt.id,
        h5pactivityid: attempt.activity,
        userid: attempt.user,
        timecreated: attempt.timecreated,
        timemodified: attempt.timecreated,
        attempt: attempt.attempt,
        rawscore: attempt.rawscore,
        maxscore: attempt.maxscore,
        duration: attempt.duration,
        completion: 1,
        success: Number(attempt.success),
    };
}

/**
 * Takes a bare user id and checks no rights, so requireReviewer belongs before it when the id
 * comes from a caller.
 */
export function describeUserAttempts(site: Site, activity: H5PActivity, userId: number) {
    const attempts = site.rows(h5pAttempts).where({ activity: activity.id, user: userId });
    const scored = findScored(activity, attempts);

    return {
        userid: userId,
        attempts: attempts.map(describeAttempt),
        ...(scored && {
            scored: {
                title: 'The attempt that counts',
                grademethod: String(getGradeMethod(activity)),
                attempts: [describeAttempt(scored)],
            },
        }),
    };
}

/** The attempt that makes the grade. */
function findScored(activity: H5PActivity, attempts: H5PAttempt[]): H5PAttempt | undefined {
    // The first and the last attempt are found by place, so the rows have to come in the order in
    // which they were added.
    switch (getGradeMethod(activity)) {
        case H5P_GRADE_METHODS.HIGHEST:
            // The copy keeps the caller's list in its order, since sort works in place. Raw points
            // are compared, and equal ones keep their order: of 5, 8 and 8 the earlier 8 counts.
            return [...attempts].sort((one, other) => other.rawscore - one.rawscore)[0];
        case H5P_GRADE_METHODS.FIRST:
            return attempts[0];
        case H5P_GRADE_METHODS.LAST:
            return attempts.at(-1);
        // An average rests on no single attempt. The cases above give undefined as well when there
        // are no attempts.
        default:
            return undefined;
    }
}

/**
 * Own results pass for everybody. Without a user id the question is about others too, and only a
 * teacher of the course passes.
 */
export function requireReviewer({ site, user }: Call, activity: H5PActivity, userId?: number): void {
    if (userId !== user.id && !isTeacher(site, user, activity.course)) {
        throw refusal('nopermission', 'You can’t see what others have done');
    }
}

export const isReviewer = (site: Site, user: User, { course }: H5PActivity): boolean => isTeacher(site, user, course);

/**
 * Every field is optional, so a mark may hold just the ones that apply to it.
 */
export const answerMark = {
    answer: text().optional(),
    correct: bool().optional(),
    incorrect: bool().optional(),
    checked: bool().optional(),
};
