/*
 * Defines choices as an activity type, the table of their answers, and helpers that fill in what a
 * choice leaves out. An activity counts as done once the table has an answer by the user.
 * `requireOpen` returns nothing and throws a refusal outside the opening times, so it has to run
 * before the work that it guards.
 */
import { CHOICE_PUBLISH, CHOICE_SHOW_RESULTS } from '../../../src/core/site-protocol/choice';
import { type Activity, defineActivityType, describeOpening } from '../../kit/activities';
import { refusal } from '../../kit/errors';
import { defineTable } from '../../kit/table';

export interface Choice extends Activity {
    options?: { text: string; limit?: number }[];
    allowupdate?: boolean;
    allowmultiple?: boolean;
    showresults?: number;
    publish?: number;
    timeopen?: number;
    timeclose?: number;
}

export interface ChoiceAnswer {
    id: number;
    choice: number;
    user: number;
    option: number;
}

export const choiceAnswers = defineTable<ChoiceAnswer>('choice_answers');

export const choices = defineActivityType<Choice>('choice', {
    plural: 'Choices',
    completionRule: (_rule, choice, user, site) => ({
        done: !!site.rows(choiceAnswers).first({ choice: choice.id, user: user.id }),
        description: 'Make a choice',
    }),
    dates: ({ timeopen, timeclose }) => describeOpening(['timeopen', timeopen], ['timeclose', timeclose]),
});

/** Ids of a choice's options begin at a number of their own, as ids on real sites never repeat. */
export function getOptions(choice: Choice): { id: number; text: string; limit: number }[] {
    // Only a missing list gets Yes and No; an empty one stays empty.
    const options = choice.options ?? [{ text: 'Yes' }, { text: 'No' }];

    // Choice 3 has options 301, 302 and so on. Ids stay unique up to 100 options: the 100th is
    // 400, and choice 4 begins at 401. A limit that is not given becomes 0.
    return options.map(({ text, limit = 0 }, index) => ({ id: choice.id * 100 + index + 1, text, limit }));
}

export function requireOpen({ timeopen = 0, timeclose = 0 }: Choice): void {
    const time = Date.now() / 1000;

    if (timeopen > time) {
        throw refusal('notopenyet', 'Sorry, this activity is not available yet.');
    }
    // 0 stands for no closing time and needs the extra check, as it would otherwise lie in the
    // past. An opening time of 0 passes by itself.
    if (timeclose && timeclose < time) {
        throw refusal('expired', 'Sorry, this activity is closed.');
    }
}

/** What a choice has unless its teacher says otherwise. */
export function withDefaults(
    choice: Choice,
): Required<Pick<Choice, 'allowupdate' | 'allowmultiple' | 'showresults' | 'publish'>> {
    // `??` keeps a `false` or 0 that was set on purpose; with `||`, `allowupdate: false` would
    // turn into true.
    return {
        allowupdate: choice.allowupdate ?? true,
        allowmultiple: choice.allowmultiple ?? false,
        showresults: choice.showresults ?? CHOICE_SHOW_RESULTS.AFTER_ANSWER,
        publish: choice.publish ?? CHOICE_PUBLISH.NAMES,
    };
}
