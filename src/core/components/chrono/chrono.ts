/*
 * Counts time up in milliseconds from `startTime` while `running` is set, and reports when
 * `endTime` is reached. Changes of the inputs start, stop or rewind it; stopping keeps `time`, so
 * the next start goes on from there.
 */
import {
    booleanAttribute,
    Component,
    EventEmitter,
    Input,
    type OnChanges,
    type OnDestroy,
    Output,
    type SimpleChanges,
} from '@angular/core';
import { CoreSecondsToHMSPipe } from '@core/pipes/seconds-to-hms';

const TICK = 200;

/** A running clock. */
@Component({
    selector: 'core-chrono',
    imports: [CoreSecondsToHMSPipe],
    template: '<span role="timer">{{ time / 1000 | coreSecondsToHMS: hours }}</span>',
})
export class CoreChronoComponent implements OnChanges, OnDestroy {
    @Input({ transform: booleanAttribute }) running = false;

    /** Milliseconds at which it begins. */
    @Input() startTime = 0;

    /** Milliseconds after which it stops and reports. */
    @Input() endTime?: number;
    @Input({ transform: booleanAttribute }) reset = false;
    @Input({ transform: booleanAttribute }) hours = true;
    @Output() readonly onEnd = new EventEmitter<void>();

    time = 0;
    private interval?: ReturnType<typeof setInterval>;

    ngOnChanges(changes: SimpleChanges): void {
        // Rewinds when `reset` turns true; leaving it true does nothing more.
        const isReset = changes['reset'] && this.reset;

        if (changes['startTime']?.firstChange || isReset) {
            this.time = this.startTime;
        }
        if (changes['running'] || isReset) {
            this.stop();
            if (this.running) {
                this.start();
            }
        }
    }

    ngOnDestroy(): void {
        this.stop();
    }

    private start(): void {
        // Puts the beginning back by the time already counted: paused at 5000, it goes on from
        // 5000. Measuring against the clock keeps late ticks from adding up to an error.
        const begin = performance.now() - this.time;

        this.interval = setInterval(() => {
            this.time = performance.now() - begin;

            if (this.endTime !== undefined && this.time >= this.endTime) {
                // A tick can come late: with an end of 1000 and a tick at 1130, the clock still
                // shows 1000.
                this.time = this.endTime;
                this.stop();
                this.onEnd.emit();
            }
        }, TICK);
    }

    private stop(): void {
        clearInterval(this.interval);
    }
}
