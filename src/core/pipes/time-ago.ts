import { Pipe, type PipeTransform } from '@angular/core';
import { Translate } from '@core/singletons/translate';
import { dayjs } from '@core/utils/dates';
import { formatNumber } from './format-number';

/** Says how long ago a time in seconds was. */
@Pipe({ name: 'coreTimeAgo' })
export class CoreTimeAgoPipe implements PipeTransform {
    transform(value?: number | string | null): string {
        return formatNumber(value, 'CoreTimeAgoPipe', time =>
            Translate.instant('core.ago', { $a: dayjs(time * 1000).fromNow(true) }),
        );
    }
}
