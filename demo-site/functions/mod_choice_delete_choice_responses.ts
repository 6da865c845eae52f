/*
 * Withdraws the caller's own answers to a choice, provided that it is open and lets answers be
 * changed. Both conditions are tested before any row is removed.
 */
import { choiceAnswers, choices, requireOpen, withDefaults } from '../content/activities/choice';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { choiceid: int(), responses: list(int()).default([]) },
    answer: { status: bool(), warnings: warnings() },
    run({ choiceid, responses }, { site, user }) {
        getModuleFor(site, user, getModuleId('choice', choiceid));

        const choice = site.rows(choices).get(choiceid);
        const rows = site.rows(choiceAnswers);

        requireOpen(choice);
        if (!withDefaults(choice).allowupdate) {
            throw refusal('nopermissions', 'Sorry, you may not remove your choice.');
        }

        // The list names options or, from older apps, the answers themselves.
        const removed = rows
            .where({ choice: choiceid, user: user.id })
            .filter(({ id, option }) => !responses.length || responses.includes(id) || responses.includes(option));
        // The matches were gathered beforehand and belong to the caller alone, so naming the id of
        // someone else's answer removes nothing.
        removed.forEach(({ id }) => rows.remove({ id }));

        // The status is false if nothing matched. An empty `responses` list matches all of the
        // caller's answers to this choice.
        return { status: removed.length > 0, warnings: [] };
    },
});
