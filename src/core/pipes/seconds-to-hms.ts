/*
 * Splits a count of seconds into two or three clock fields, each padded to at least two digits.
 */
import { Pipe, type PipeTransform } from '@angular/core';

/** Writes seconds as a clock does: "01:02:05", or "62:05" without hours. */
@Pipe({ name: 'coreSecondsToHMS' })
export class CoreSecondsToHMSPipe implements PipeTransform {
    transform(seconds: number | string | undefined, showHours = true): string {
        // Undefined, negative values and texts that are no number count as 0; fractions are cut
        // off, so 59.9 gives 59.
        const total = Math.max(0, Math.floor(Number(seconds) || 0));
        const parts = [
            ...(showHours ? [Math.floor(total / 3600)] : []),
            showHours ? Math.floor((total % 3600) / 60) : Math.floor(total / 60),
            total % 60,
        ];

        return parts.map(part => String(part).padStart(2, '0')).join(':');
    }
}
