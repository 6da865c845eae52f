import { Pipe, type PipeTransform } from '@angular/core';
import { dayjs } from '@core/utils/dates';
import { getSiteTime } from '@core/utils/site-clock';
import { formatNumber } from './format-number';

/** Says how long ago a time in seconds was. */
@Pipe({ name: 'coreTimeAgo' })
export class CoreTimeAgoPipe implements PipeTransform {
    transform(value?: number | string | null): string {
        return formatNumber(value, 'CoreTimeAgoPipe', time => {
            const now = getSiteTime();

            return dayjs(now - Math.abs(now - time * 1000)).fromNow();
        });
    }
}
