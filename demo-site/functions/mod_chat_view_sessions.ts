/*
 * Confirms a look at a chat's sessions: it checks access to the module and answers with success,
 * storing nothing.
 */
import { getModuleFor } from '../kit/access';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { cmid: int(), start: int().default(0), end: int().default(0) },
    answer: { status: bool(), warnings: warnings() },
    run({ cmid }, { site, user }) {
        getModuleFor(site, user, cmid);

        return { status: true, warnings: [] };
    },
});
