/*
 * Hands out a wiki page, or one section of it, for writing, and locks the page for the caller.
 * Asking again renews the lock, and saving with mod_wiki_edit_page releases it. With lockonly the
 * answer holds just the version, which is enough to keep a lock going.
 */
import { now } from '../kit/clock';
import { invalidParameter, refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, record, text } from '../kit/types';
import { getPageFor, getSectionTitle, SECTION } from '../kit/wiki';

/** Seconds for which a page belongs to who writes it. */
const LOCK_TIME = 60;

export default defineFunction({
    parameters: { pageid: int(), section: text().optional(), lockonly: bool().default(false) },
    answer: {
        pagesection: record({
            content: text().optional(),
            contentformat: text().optional(),
            version: text(),
            warnings: text().optional(),
        }),
    },
    run({ pageid, section, lockonly }, call) {
        const { page } = getPageFor(call, pageid);

        // The caller's own lock doesn't count, or it couldn't be renewed.
        if (page.lock && page.lock.user !== call.user.id && page.lock.until > now()) {
            throw refusal('pageislocked', 'Somebody is editing this page right now. Try again in a few minutes.');
        }
        // The time starts anew with each call: a page locked at 1000 is free for others from 1060
        // on.
        page.lock = { user: call.user.id, until: now() + LOCK_TIME };

        const content = section
            ? page.content.split(SECTION).find(part => getSectionTitle(part) === section)
            : page.content;
        // Compared with undefined, because a page may be empty, which is no error.
        if (content === undefined) {
            throw invalidParameter(`There is no section "${section}".`);
        }

        return {
            pagesection: {
                ...(lockonly ? {} : { content, contentformat: 'html' }),
                version: String(page.version),
            },
        };
    },
});
