import { Pipe, type PipeTransform } from '@angular/core';
import { CoreTextUtils } from '@core/services/utils/text';
import { readNumber } from './read-number';

/** Writes a number of bytes in the unit that reads best. */
@Pipe({ name: 'coreBytesToSize' })
export class CoreBytesToSizePipe implements PipeTransform {
    transform(value: number | string): string {
        const bytes = readNumber(value, 'CoreBytesToSizePipe');

        return bytes === undefined ? String(value) : CoreTextUtils.bytesToSize(bytes);
    }
}
