/*
 * Adds a text field for the source to deferred feedback and stores what is typed there as part of
 * the response.
 */
import { escapeHtml } from '../../html';
import type { Behaviour } from '../behaviours';
import { isFinished } from '../slot';
import { deferredFeedback, saveResponse } from './deferred';

/** Wants to know where an answer was looked up. */
export const deferredSource: Behaviour = {
    fields: { '-source': /.*/s },
    render: (slot, prefix, { '-source': source = '' }) =>
        `<label>Where did you look it up? <input type="text" name="${prefix}-source" value="${escapeHtml(source)}"` +
        `${isFinished(slot) ? ' readonly="readonly"' : ''}></label>`,
    // Merging the field into the response lets render find it again as `-source`.
    process: (slot, response, extra) => saveResponse(slot, { ...response, ...extra }),
    finish: deferredFeedback.finish,
};
