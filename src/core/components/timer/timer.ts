import {
    booleanAttribute,
    Component,
    EventEmitter,
    Input,
    NgZone,
    type OnChanges,
    type OnDestroy,
    Output,
    inject,
} from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUpdateNonReactiveAttributesDirective } from '@core/directives/update-non-reactive-attributes';
import { CoreDurationPipe } from '@core/pipes/duration';
import { CoreSecondsToHMSPipe } from '@core/pipes/seconds-to-hms';
import { CoreTimeUtils } from '@core/services/utils/time';

export enum CoreTimerMode {
    ITEM = 'item',
    BASIC = 'basic',
}

/** Counts down to a time of the site, by the site's clock: also after the device has slept. */
@Component({
    selector: 'core-timer',
    imports: [BASIC_PARTS, CoreDurationPipe, CoreSecondsToHMSPipe, CoreUpdateNonReactiveAttributesDirective],
    templateUrl: './timer.html',
    styleUrl: './timer.scss',
    host: {
        '[class]': '"core-timer-" + mode + " " + getClasses()',
        '[style.justify-content]': 'align',
    },
})
export class CoreTimerComponent implements OnChanges, OnDestroy {
    /** In seconds. */
    @Input() endTime?: number;
    @Input() timerText?: string;
    @Input() timeUpText?: string;
    @Input() mode = CoreTimerMode.ITEM;
    @Input() align = 'start';
    @Input({ transform: booleanAttribute }) hiddable = false;

    /** Class for the last seconds. */
    @Input() timeLeftClass = 'core-timer-ending';
    @Input() timeLeftClassThreshold = 30;

    /** Seconds left from which the timer stands out. Screen readers say the time at each, and at the one above. */
    @Input() underTimeClassThresholds = [300, 120];

    @Output() readonly finished = new EventEmitter<void>();

    protected timeLeft?: number;
    protected announcedTime?: number;
    protected isTimeHidden = false;
    private interval?: ReturnType<typeof setInterval>;
    private watchedEndTime?: number;
    private readonly zone = inject(NgZone);

    ngOnChanges(): void {
        if (this.endTime === this.watchedEndTime) {
            return;
        }

        this.watchedEndTime = this.endTime;
        clearInterval(this.interval);
        this.timeLeft = undefined;
        this.announcedTime = undefined;

        if (this.endTime) {
            // Twice a second, so that no second is skipped when a round comes late.
            this.zone.runOutsideAngular(() => {
                this.interval = setInterval(() => this.update(), 500);
            });
            setTimeout(() => this.update());
        }
    }

    ngOnDestroy(): void {
        clearInterval(this.interval);
    }

    private update(): void {
        if (!this.endTime) {
            return;
        }

        const timeLeft = Math.max(0, this.endTime - CoreTimeUtils.timestamp());
        if (timeLeft === this.timeLeft) {
            return;
        }

        this.zone.run(() => {
            const hasPassedThreshold = [this.timeLeftClassThreshold, ...this.underTimeClassThresholds].some(
                threshold => timeLeft <= threshold && threshold < (this.timeLeft ?? Infinity),
            );
            if (hasPassedThreshold) {
                this.announcedTime = timeLeft;
            }
            this.timeLeft = timeLeft;

            // The site may put the clock right after the end: then there is time left again.
            if (timeLeft === 0) {
                this.finished.emit();
            }
        });
    }

    protected getClasses(): string {
        const { timeLeft = Infinity } = this;
        const isUnderThreshold = this.underTimeClassThresholds.some(threshold => timeLeft <= threshold);

        return [
            isUnderThreshold ? 'core-timer-under' : '',
            timeLeft <= this.timeLeftClassThreshold ? this.timeLeftClass : '',
        ].join(' ');
    }
}
