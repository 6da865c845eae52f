/*
 * Parses a JSON array of statements, checks the actor of each and records them together as one
 * attempt.
 */
import { defineFunction } from '../kit/function';
import { addAttempt, getActivityOfIri, requireOwnAgent, type Statement } from '../kit/h5p';
import { bool, list, text } from '../kit/types';

export default defineFunction({
    parameters: { component: text(/mod_h5pactivity/), requestjson: text() },
    answer: list(bool()),
    run({ requestjson }, call) {
        const statements = JSON.parse(requestjson) as Statement[];
        // Goes through every actor before anything is added, so a throw here leaves no attempt
        // behind.
        statements.forEach(({ actor }) => requireOwnAgent(call, actor));
        // The first statement picks the activity for the whole batch, so the array must not be
        // empty.
        addAttempt(call, getActivityOfIri(call, statements[0].object.id), statements);

        return statements.map(() => true);
    },
});
