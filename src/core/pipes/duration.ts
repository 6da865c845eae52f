import { Pipe, type PipeTransform } from '@angular/core';
import { CoreTime } from '@core/singletons/time';
import { readNumber } from './read-number';

/** Writes a number of seconds in words. */
@Pipe({ name: 'coreDuration' })
export class CoreDurationPipe implements PipeTransform {
    transform(value: number | string): string {
        const seconds = readNumber(value, 'CoreDurationPipe');

        return seconds === undefined ? String(value) : CoreTime.formatTime(seconds);
    }
}
