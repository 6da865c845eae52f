/*
 * Saves a wiki page, either as a whole or just one section of it, and releases its lock.
 */
import { now } from '../kit/clock';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int, text, warnings } from '../kit/types';
import { getPageFor, getSectionTitle, SECTION } from '../kit/wiki';

export default defineFunction({
    parameters: { pageid: int(), content: text(), section: text().optional() },
    answer: { pageid: int(), warnings: warnings() },
    run({ pageid, content, section }, call) {
        const { page } = getPageFor(call, pageid);

        // Just an unexpired lock of somebody else stands in the way. A page without a lock can be
        // saved, too.
        if (page.lock && page.lock.user !== call.user.id && page.lock.until > now()) {
            throw refusal('pageislocked', 'Somebody is editing this page right now. Try again in a few minutes.');
        }
        // The parts are joined with nothing between them, so SECTION has to split the page without
        // taking characters away, or saving one section would damage the others.
        Object.assign(page, {
            content: section
                ? page.content
                      .split(SECTION)
                      .map(part => (getSectionTitle(part) === section ? content : part))
                      .join('')
                : content,
            version: page.version + 1,
            modified: now(),
            user: call.user.id,
            lock: undefined,
        });

        return { pageid, warnings: [] };
    },
});
