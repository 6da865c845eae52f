/*
 * Measures how loud an audio analyser's signal is and paints the results as a row of bars on a
 * canvas. A timer takes one measurement every 80 ms, adds it to a list and redraws; drawing also
 * trims the list to the bars that fit. While the input is paused or has no analyser, nothing is
 * measured and the bars stand still.
 */
import { type AfterViewInit, Component, type ElementRef, Input, type OnDestroy, ViewChild } from '@angular/core';
import { NgZone } from '@core/singletons/angular';

/** Milliseconds that a bar stands for. */
const BAR_TIME = 80;

/** Draws how loud it is, and has been in the last seconds. */
@Component({
    selector: 'core-audio-histogram',
    template: '<canvas #canvas height="56" aria-hidden="true"></canvas>',
    styles: `
        :host {
            display: block;
            color: var(--core-accent);
        }

        canvas {
            display: block;
            width: 100%;
            height: 56px;
        }
    `,
})
export class CoreFileUploaderAudioHistogramComponent implements AfterViewInit, OnDestroy {
    // In pixels of the canvas.
    static readonly BARS_WIDTH = 2;
    static readonly BARS_MIN_HEIGHT = 4;
    static readonly BARS_GUTTER = 4;

    @Input() analyser?: AnalyserNode;
    @Input() paused = false;

    @ViewChild('canvas') protected canvas?: ElementRef<HTMLCanvasElement>;

    /** Between 0 and 1, the newest last. */
    private readonly volumes: number[] = [];
    private interval?: ReturnType<typeof setInterval>;

    ngAfterViewInit(): void {
        this.draw();
        // Outside Angular's zone, or each tick would set off change detection for the app. The
        // canvas is painted directly, so no binding has to be refreshed.
        this.interval = NgZone.runOutsideAngular(() => setInterval(() => this.measure(), BAR_TIME));
    }

    ngOnDestroy(): void {
        clearInterval(this.interval);
    }

    private measure(): void {
        if (this.paused || !this.analyser) {
            return;
        }

        const samples = new Float32Array(this.analyser.fftSize);
        this.analyser.getFloatTimeDomainData(samples);
        // Root mean square of the samples, 0 for silence. A loudness of 0.12 becomes the volume
        // √0.36 = 0.6 below.
        const loudness = Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length);
        // People hear quiet sounds as louder than they are. Speech seldom goes beyond a third.
        this.volumes.push(Math.min(Math.sqrt(loudness * 3), 1));
        this.draw();
    }

    private draw(): void {
        const canvas = this.canvas?.nativeElement;
        const context = canvas?.getContext('2d');
        if (!canvas || !context) {
            return;
        }

        const { BARS_WIDTH, BARS_MIN_HEIGHT, BARS_GUTTER } = CoreFileUploaderAudioHistogramComponent;
        // Setting the width empties the canvas.
        canvas.width = canvas.clientWidth;
        context.fillStyle = getComputedStyle(canvas).color;

        const count = Math.floor(canvas.width / (BARS_WIDTH + BARS_GUTTER));
        // With fewer volumes than bars the number is negative, and splice then removes nothing.
        this.volumes.splice(0, this.volumes.length - count);

        for (let index = 0; index < count; index++) {
            // With 10 volumes and 50 bars, index 0 reads volumes[-40], which is undefined and
            // counts as 0. Missing volumes thus become the shortest bars on the left.
            const volume = this.volumes[this.volumes.length - count + index] ?? 0;
            const height = Math.max(volume * canvas.height, BARS_MIN_HEIGHT);
            context.fillRect(index * (BARS_WIDTH + BARS_GUTTER), (canvas.height - height) / 2, BARS_WIDTH, height);
        }
    }
}
