import { Pipe, type PipeTransform } from '@angular/core';
import { CoreTextUtils } from '@core/services/utils/text';
import { formatNumber } from './format-number';

/** Writes a number of bytes in the unit that reads best, and says so when there is none. */
@Pipe({ name: 'coreBytesToSize' })
export class CoreBytesToSizePipe implements PipeTransform {
    transform(value?: number | string | null): string {
        return formatNumber(value ?? -1, 'CoreBytesToSizePipe', bytes => CoreTextUtils.bytesToSize(bytes));
    }
}
