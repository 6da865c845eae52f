/*
 * Completes a format name to a language key, then has the time utility write the date with it.
 */
import { Pipe, type PipeTransform } from '@angular/core';
import { CoreTimeUtils } from '@core/services/utils/time';
import { formatNumber } from './format-number';

/**
 * Writes a time in milliseconds, now when there is none.
 *
 *     {{ time | coreFormatDate: 'strftimedatetimeshort' }}
 */
@Pipe({ name: 'coreFormatDate' })
export class CoreFormatDatePipe implements PipeTransform {
    transform(value?: number | string | null, format?: string, convert?: boolean): string {
        const name = format || 'strftimedaydatetime';
        // Bare names such as "strftimetime" become "core.strftimetime"; other keys pass unchanged.
        const key = /^(strf|df)/.test(name) ? `core.${name}` : name;

        // Zero and an empty text also mean now, but the text "0" is truthy and stays 1970.
        return formatNumber(value || Date.now(), 'CoreFormatDatePipe', time =>
            CoreTimeUtils.userDate(time, key, convert ?? !key.startsWith('core.df')),
        );
    }
}
