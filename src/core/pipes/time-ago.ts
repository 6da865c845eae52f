import { Pipe, type PipeTransform } from '@angular/core';
import { dayjs } from '@core/utils/dates';
import { getSiteTime } from '@core/utils/site-clock';
import { formatNumber } from './format-number';

/** Says how long ago a time in seconds was. The text follows the time while the page stays open. */
@Pipe({ name: 'coreTimeAgo', pure: false })
export class CoreTimeAgoPipe implements PipeTransform {
    private text = '';

    /** What the text was made of. It takes longer than the rest of a list item's change detection. */
    private source?: string;

    transform(value?: number | string | null): string {
        const source = `${value} ${dayjs.locale()} ${Math.floor(getSiteTime() / 60_000)}`;

        if (source !== this.source) {
            this.source = source;
            this.text = this.format(value);
        }

        return this.text;
    }

    private format(value?: number | string | null): string {
        return formatNumber(value, 'CoreTimeAgoPipe', time => {
            const now = getSiteTime();

            return dayjs(now - Math.abs(now - time * 1000)).fromNow();
        });
    }
}
