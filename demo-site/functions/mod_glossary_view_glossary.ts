/*
 * Marks a glossary as viewed by the caller.
 */
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { markViewed } from '../kit/completion';
import { defineFunction } from '../kit/function';
import { bool, int, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { id: int(), mode: text() },
    answer: { status: bool(), warnings: warnings() },
    run({ id }, { site, user }) {
        // The id numbers the glossary, not its module, so it is translated before the module is
        // looked up for this user.
        markViewed(site, user, getModuleFor(site, user, getModuleId('glossary', id)));

        return { status: true, warnings: [] };
    },
});
