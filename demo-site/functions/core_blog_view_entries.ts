/*
 * Answers valid calls with the same fixed success and an empty warning list; run reads none of the
 * filters it accepts.
 */
import { BLOG_FILTERS } from '../../src/core/site-protocol/blog';
import { defineFunction } from '../kit/function';
import { bool, list, oneOf, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { filters: list({ name: oneOf(...BLOG_FILTERS, 'tag', 'search'), value: text() }).default([]) },
    answer: { status: bool(), warnings: warnings() },
    run: () => ({ status: true, warnings: [] }),
});
