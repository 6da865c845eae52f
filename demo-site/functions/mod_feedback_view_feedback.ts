/*
 * Marks the course module of a feedback as viewed by the calling user. The feedback id is first
 * turned into a module id, and that module is looked up for the user before anything is marked.
 */
import { markViewed } from '../kit/completion';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { feedbackid: int(), moduleviewed: bool().default(false), courseid: int().optional() },
    answer: { status: bool(), warnings: warnings() },
    run({ feedbackid }, { site, user }) {
        markViewed(site, user, getModuleFor(site, user, getModuleId('feedback', feedbackid)));

        return { status: true, warnings: [] };
    },
});
