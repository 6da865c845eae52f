/*
 * Hands a count of seconds to the shared time formatter; null and undefined give an empty text
 * instead.
 */
import { Pipe, type PipeTransform } from '@angular/core';
import { CoreTime } from '@core/singletons/time';
import { formatNumber } from './format-number';

/** Writes a number of seconds in words. */
@Pipe({ name: 'coreDuration' })
export class CoreDurationPipe implements PipeTransform {
    transform(value?: number | string | null): string {
        return formatNumber(value, 'CoreDurationPipe', seconds => CoreTime.formatTime(seconds));
    }
}
