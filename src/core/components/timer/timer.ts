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
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreUpdateNonReactiveAttributesDirective } from '@core/directives/update-non-reactive-attributes';
import { CoreSecondsToHMSPipe } from '@core/pipes/seconds-to-hms';
import { CoreTimeUtils } from '@core/services/utils/time';

export enum CoreTimerMode {
    ITEM = 'item',
    BASIC = 'basic',
}

/** Shortest time left, in seconds, at which each warning begins. */
const THRESHOLDS = [30, 120, 300];

/** Counts down to a point in time, by the clock: also after the device has slept. */
@Component({
    selector: 'core-timer',
    imports: [
        CoreFaIconDirective,
        CoreSecondsToHMSPipe,
        IonButton,
        IonIcon,
        TranslatePipe,
        CoreUpdateNonReactiveAttributesDirective,
    ],
    templateUrl: './timer.html',
    styleUrl: './timer.scss',
    host: {
        '[class]': '"core-timer-" + mode + " " + currentClass',
        '[style.text-align]': 'align',
    },
})
export class CoreTimerComponent implements OnChanges, OnDestroy {
    /** Seconds since 1970. */
    @Input() endTime?: number;
    @Input() timerText?: string;
    @Input() timeUpText?: string;
    @Input() mode = CoreTimerMode.ITEM;
    @Input() align = 'start';
    @Input({ transform: booleanAttribute }) hiddable = false;

    /** Class for each threshold: its seconds are put behind it. */
    @Input() timeLeftClass = 'core-timer-timeleft-';
    @Input() timeLeftClassThreshold = 100;
    @Input() underTimeClassThresholds: number[] = THRESHOLDS;

    @Output() readonly finished = new EventEmitter<void>();

    protected timeLeft?: number;
    protected currentClass = '';
    protected isTimeHidden = false;
    private interval?: ReturnType<typeof setInterval>;
    private hasFinished = false;
    private watchedEndTime?: number;
    private readonly zone = inject(NgZone);

    ngOnChanges(): void {
        if (this.endTime === this.watchedEndTime) {
            return;
        }

        this.watchedEndTime = this.endTime;
        this.hasFinished = false;
        clearInterval(this.interval);
        this.timeLeft = undefined;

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
        if (!this.endTime || this.hasFinished) {
            return;
        }

        const timeLeft = Math.max(0, this.endTime - CoreTimeUtils.timestamp());
        if (timeLeft === this.timeLeft) {
            return;
        }

        this.zone.run(() => {
            this.timeLeft = timeLeft;
            this.currentClass = this.getClass(timeLeft);

            if (timeLeft === 0) {
                this.hasFinished = true;
                clearInterval(this.interval);
                this.finished.emit();
            }
        });
    }

    private getClass(timeLeft: number): string {
        const threshold = [...this.underTimeClassThresholds].sort((a, b) => a - b).find(limit => timeLeft <= limit);
        const classes = [
            timeLeft <= this.timeLeftClassThreshold ? this.timeLeftClass + timeLeft : '',
            threshold !== undefined ? `core-timer-under core-timer-under-${threshold}` : '',
        ];

        return classes.filter(Boolean).join(' ');
    }
}
