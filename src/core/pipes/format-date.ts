import { Pipe, type PipeTransform } from '@angular/core';
import { CoreTimeUtils } from '@core/services/utils/time';
import { readNumber } from './read-number';

/**
 * Writes a time in milliseconds, now when there is none.
 *
 *     {{ time | coreFormatDate: 'strftimedatetimeshort' }}
 */
@Pipe({ name: 'coreFormatDate' })
export class CoreFormatDatePipe implements PipeTransform {
    transform(value?: number | string | null, format?: string, convert?: boolean): string {
        const time = readNumber(value || Date.now(), 'CoreFormatDatePipe');
        if (time === undefined) {
            return String(value);
        }

        const name = format || 'strftimedaydatetime';
        const key = /^(strf|df)/.test(name) ? `core.${name}` : name;

        return CoreTimeUtils.userDate(time, key, convert ?? !key.startsWith('core.df'));
    }
}
