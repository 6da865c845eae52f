import { choiceAnswers, choices, getOptions } from '../content/activities/choice';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { defineFunction } from '../kit/function';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { choiceid: int() },
    answer: {
        options: list({
            id: int(),
            text: text(),
            maxanswers: int(),
            displaylayout: bool(),
            countanswers: int(),
            checked: bool(),
            disabled: bool(),
        }),
        warnings: warnings(),
    },
    run({ choiceid }, call) {
        const { site, user } = call;
        getModuleFor(site, user, getModuleId('choice', choiceid));

        const options = getOptions(site.rows(choices).get(choiceid)).map(({ id, text: name, limit }) => {
            const answers = site.rows(choiceAnswers).where({ option: id });
            const checked = answers.some(answer => answer.user === user.id);

            return {
                id,
                text: call.html(name),
                maxanswers: limit,
                displaylayout: false,
                countanswers: answers.length,
                checked,
                disabled: !checked && limit > 0 && answers.length >= limit,
            };
        });

        return { options, warnings: [] };
    },
});
