import { CHOICE_PUBLISH, CHOICE_SHOW_RESULTS } from '../../src/core/site-protocol/choice';
import { choiceAnswers, choices, getOptions, withDefaults } from '../content/activities/choice';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { defineFunction } from '../kit/function';
import { float, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { choiceid: int() },
    answer: {
        options: list({
            id: int(),
            text: text(),
            maxanswer: int(),
            userresponses: list({ userid: int(), fullname: text(), profileimageurl: text() }),
            numberofuser: int(),
            percentageamount: float(),
        }),
        warnings: warnings(),
    },
    run({ choiceid }, call) {
        const { site, user } = call;
        getModuleFor(site, user, getModuleId('choice', choiceid));

        const choice = site.rows(choices).get(choiceid);
        const { showresults, publish } = withDefaults(choice);
        const answers = site.rows(choiceAnswers).where({ choice: choiceid });
        const isPublished =
            showresults === CHOICE_SHOW_RESULTS.ALWAYS ||
            (showresults === CHOICE_SHOW_RESULTS.AFTER_ANSWER && answers.some(answer => answer.user === user.id)) ||
            (showresults === CHOICE_SHOW_RESULTS.AFTER_CLOSE &&
                !!choice.timeclose &&
                choice.timeclose < Date.now() / 1000);
        const shown = isPublished ? answers : [];

        const options = getOptions(choice).map(({ id, text: name, limit }) => {
            const chosen = shown.filter(({ option }) => option === id);

            return {
                id,
                text: call.html(name),
                maxanswer: limit,
                userresponses:
                    publish === CHOICE_PUBLISH.ANONYMOUS
                        ? []
                        : chosen
                              .map(answer => site.users.get(answer.user))
                              .map(person => ({
                                  userid: person.id,
                                  fullname: `${person.firstname} ${person.lastname}`,
                                  profileimageurl: '',
                              })),
                numberofuser: chosen.length,
                percentageamount: shown.length ? (chosen.length / shown.length) * 100 : 0,
            };
        });

        return { options, warnings: [] };
    },
});
