/*
 * Takes seconds or milliseconds, tells them apart by size and writes them in one fixed short
 * format.
 */
import { Pipe, type PipeTransform } from '@angular/core';
import { CoreTimeUtils } from '@core/services/utils/time';
import { formatNumber } from './format-number';

/** Smaller values are seconds. */
const FIRST_MILLISECONDS = 1e11;

/** Older form of `coreFormatDate`, which site plug-ins use. */
@Pipe({ name: 'coreToLocaleString' })
export class CoreToLocaleStringPipe implements PipeTransform {
    /**
     * 1.7e9 lies below the limit and is multiplied by 1000; 1.7e12 is used as it is. Negative
     * numbers give an empty text.
     */
    transform(value?: number | string | null): string {
        return formatNumber(value, 'CoreToLocaleStringPipe', time =>
            time < 0
                ? ''
                : CoreTimeUtils.userDate(time < FIRST_MILLISECONDS ? time * 1000 : time, 'core.strftimedatetimeshort'),
        );
    }
}
