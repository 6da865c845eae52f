import { lazyMap } from '@core/utils/lazy-map';
import { CoreQueueRunner } from '@core/utils/queue-runner';

const turns = lazyMap(() => new CoreQueueRunner());

/**
 * Runs changes to an outbox table one at a time. Files and their row can't be stored in one transaction, so code that
 * stores work with files must do both inside `change`. The cleanup after sending uses the same queue, and so can't
 * delete files that were just added for a new version of the row.
 */
export function inTurn<Result>(siteId: string, table: string, change: () => Promise<Result>): Promise<Result> {
    return turns[`${siteId} ${table}`].run(table, change, { allowRepeated: true });
}
