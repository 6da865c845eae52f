/*
 * Describes interactive content, the attempts people make at it and the states they stop in.
 * Attempts feed the list of updates, while the package files of the activities are also offered as
 * exports in the system context, named by `getPackageName`. That export takes the content of the
 * first of an activity's `files`, so each activity needs at least one.
 */
import { H5P_GRADE_METHODS } from '../../../src/core/site-protocol/h5p';
import { type Activity, defineActivityType } from '../../kit/activities';
import { daysAgo } from '../../kit/clock';
import { contextId } from '../../kit/contexts';
import { defineTable } from '../../kit/table';
import { defineFiles } from '../files';
import type { H5PPackage } from '../h5p-packages';

/** Interactive content: a film with questions, a set of cards, a quiz. */
export interface H5PActivity extends Activity {
    content: H5PPackage;

    /** Bits of `H5P_HIDDEN_PARTS`. */
    displayoptions?: number;

    /** One of `H5P_GRADE_METHODS`. */
    grademethod?: number;
    enabletracking?: boolean;
}

/** What somebody has reached in an activity. */
export interface H5PAttempt {
    id: number;
    activity: number;
    user: number;
    attempt: number;
    rawscore: number;
    maxscore: number;
    duration: number;
    success: boolean;
    timecreated: number;
    answers: H5PAnswer[];
}

export interface H5PAnswer {
    description: string;
    rawscore: number;
    maxscore: number;
    interactiontype: string;
    options: H5PAnswerOption[];
}

export interface H5PAnswerOption {
    id: string;
    description: string;
    isCorrect: boolean;
    isChosen: boolean;

    // Where the answer is made of words.
    expected?: string;
    given?: string;
}

/**
 * Defined without rows to start from, unlike a table that is given a function for them.
 */
export const h5pAttempts = defineTable<H5PAttempt>('h5pactivity_attempts');

/** Where people have stopped, by the context of the activity. */
export const xapiStates = defineTable<{
    id: number;
    component: string;
    context: number;
    user: number;
    stateid: string;
    statedata: string;
    timemodified: number;
}>('xapi_states');

export const h5pActivities = defineActivityType<H5PActivity>('h5pactivity', {
    plural: 'Interactive content',
    // Looks at the user's own attempts alone, and at when they were made: a later change to the
    // score of an old attempt is not reported. Without new attempts the list is empty, not an
    // entry with no ids.
    updates: ({ id }, user, since, site) => {
        const changed = site
            .rows(h5pAttempts)
            .where({ activity: id, user: user.id })
            .filter(({ timecreated }) => timecreated > since);

        return changed.length ? [{ name: 'usertracks', itemids: changed.map(attempt => attempt.id) }] : [];
    },
});

/**
 * Activity 7 gives "content-7.h5p". The id keeps names apart, as all exports share one context,
 * area and path.
 */
export const getPackageName = ({ id }: H5PActivity): string => `content-${id}.h5p`;

/**
 * The default stands in for a missing method only; a 0 that is set stays 0.
 */
export const getGradeMethod = ({ grademethod = H5P_GRADE_METHODS.HIGHEST }: H5PActivity): number => grademethod;

/** The copies that the site has checked. */
defineFiles(site =>
    site.rows(h5pActivities).all.map(activity => ({
        contextid: contextId('system'),
        component: 'core_h5p',
        filearea: 'export',
        itemid: undefined,
        filepath: '/',
        filename: getPackageName(activity),
        content: activity.files![0].content,
        timemodified: activity.timemodified ?? daysAgo(30),
    })),
);
