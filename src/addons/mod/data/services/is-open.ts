import { CoreTimeUtils } from '@core/services/utils/time';
import type { DatabaseActivity } from './types';

/** Whether people may come in by the dates that the teacher has set, who may do so at any time. */
export function isOpen({ timeavailablefrom = 0, timeavailableto = 0 }: DatabaseActivity): boolean {
    const now = CoreTimeUtils.timestamp();

    return now >= timeavailablefrom && (!timeavailableto || now <= timeavailableto);
}
