import { lazyMap } from '@core/utils/lazy-map';
import { CoreQueueRunner } from '@core/utils/queue-runner';

const turns = lazyMap(() => new CoreQueueRunner());

/**
 * Files can't be stored in one step with the row that names them. Whoever stores work with files does both in here: what was
 * sent of it meanwhile goes from the device before that or after it, and takes no new file along.
 */
export function inTurn<Result>(siteId: string, table: string, change: () => Promise<Result>): Promise<Result> {
    return turns[`${siteId} ${table}`].run(table, change, { allowRepeated: true });
}
