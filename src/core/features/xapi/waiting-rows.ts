import type { WaitingRows } from '@core/classes/outbox/outbox';

/** Results that the site doesn't have yet. */
export const XAPI_STATEMENTS = { table: 'core_xapi_statements' } satisfies WaitingRows;

/** States in which contents were left, and which the site doesn't know yet. */
export const XAPI_STATES = { table: 'core_xapi_states' } satisfies WaitingRows;
