import { choiceAnswers, choices, getOptions, requireOpen, withDefaults } from '../content/activities/choice';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { choiceid: int(), responses: list(int()).default([]) },
    answer: {
        answers: list({ id: int(), choiceid: int(), userid: int(), optionid: int(), timemodified: int() }),
        warnings: warnings(),
    },
    run({ choiceid, responses }, { site, user }) {
        getModuleFor(site, user, getModuleId('choice', choiceid));

        const choice = site.rows(choices).get(choiceid);
        const { allowupdate, allowmultiple } = withDefaults(choice);
        const rows = site.rows(choiceAnswers);
        const old = rows.where({ choice: choiceid, user: user.id });

        requireOpen(choice);
        if (old.length && !allowupdate) {
            throw refusal('nopermissions', 'Sorry, you have made your choice already.');
        }
        if (!responses.length || (responses.length > 1 && !allowmultiple)) {
            throw refusal('mustchooseone', 'You must choose an answer before saving.');
        }
        for (const id of responses) {
            const option = getOptions(choice).find(candidate => candidate.id === id);
            const count = rows.where({ option: id }).filter(answer => answer.user !== user.id).length;

            if (!option || (option.limit && count >= option.limit)) {
                throw refusal('choicefull', 'This choice is full and there are no available places.');
            }
        }

        old.forEach(({ id }) => rows.remove({ id }));
        const answers = responses.map(option => rows.add({ choice: choiceid, user: user.id, option }));

        return {
            answers: answers.map(({ id, option }) => ({
                id,
                choiceid,
                userid: user.id,
                optionid: option,
                timemodified: Math.floor(Date.now() / 1000),
            })),
            warnings: [],
        };
    },
});
