/*
 * Draws labelled numbers on a canvas with Chart.js, which is loaded once the view exists. The
 * inputs become Chart.js data and options; later input changes replace the data, and a change of
 * dark mode replaces the options. Until the library has arrived there is no chart, and the
 * handlers that depend on it do nothing.
 */
import {
    type AfterViewInit,
    Component,
    ElementRef,
    Input,
    type OnChanges,
    type OnDestroy,
    ViewChild,
} from '@angular/core';
import type { Chart, ChartType } from 'chart.js';
import type { Subscription } from 'rxjs';
import { darkModeChanges } from '@core/utils/dark-mode';

/** Colours that keep apart also for people who see few of them. */
const COLORS = ['#3d4fc4', '#e08a1e', '#14857a', '#b0457a', '#7a8a1f', '#7d63c9', '#2d87b8', '#a8562a'];

/** Draws numbers: as a ring, as bars. */
@Component({
    selector: 'core-chart',
    template: '<canvas #canvas role="img" [attr.aria-label]="description"></canvas>',
    styles: `
        :host {
            position: relative;
            display: block;
            width: 100%;
            max-width: 480px;
            margin-inline: auto;
        }
    `,
    host: { '[style.height.px]': 'height' },
})
export class CoreChartComponent implements AfterViewInit, OnChanges, OnDestroy {
    @Input() type: ChartType = 'bar';
    @Input() labels: string[] = [];
    @Input() data: number[] = [];

    /** Height in pixels. */
    @Input() height = 300;

    @ViewChild('canvas') protected canvas?: ElementRef<HTMLCanvasElement>;

    private chart?: Chart;
    private darkMode?: Subscription;
    private isDestroyed = false;

    /**
     * A canvas has no text for screen readers, so the numbers are spelled out: labels A and B with
     * data [3] give "A: 3, B: 0".
     */
    get description(): string {
        return this.labels.map((label, index) => `${label}: ${this.data[index] ?? 0}`).join(', ');
    }

    async ngAfterViewInit(): Promise<void> {
        // Imported here and not at the top, where just the types are, so that the library loads
        // when a chart is first shown.
        const { Chart } = await import('./chart-loader');
        // The component may have been destroyed during the import; a chart made now would never be
        // cleaned up.
        if (this.isDestroyed || !this.canvas) {
            return;
        }

        // Set before the chart is made, since these defaults are shared by all charts and read
        // when drawing.
        Chart.defaults.font.family = getComputedStyle(this.canvas.nativeElement).fontFamily;
        this.chart = new Chart(this.canvas.nativeElement, {
            type: this.type,
            data: this.getData(),
            options: this.getOptions(this.canvas.nativeElement),
        });
        this.darkMode = darkModeChanges.subscribe(() => {
            if (this.chart) {
                this.chart.options = this.getOptions(this.chart.canvas);
                // 'none' skips the animation: the numbers are the same, just the colours differ.
                this.chart.update('none');
            }
        });
    }

    /**
     * The first call comes before the view exists and finds no chart; ngAfterViewInit() then reads
     * the inputs itself.
     */
    ngOnChanges(): void {
        if (this.chart) {
            this.chart.data = this.getData();
            this.chart.update();
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.darkMode?.unsubscribe();
        this.chart?.destroy();
    }

    /** A drawing doesn't follow the page's colours by itself. */
    private getOptions(canvas: HTMLCanvasElement): Chart['options'] {
        // Read anew at each call, because the values of these properties depend on the current
        // theme.
        const style = getComputedStyle(canvas);
        const color = style.getPropertyValue('--core-text-soft');
        const lineColor = style.getPropertyValue('--core-line');

        return {
            color,
            maintainAspectRatio: false,
            plugins: { legend: { display: this.type !== 'bar', position: 'bottom', labels: { color } } },
            scales:
                this.type === 'bar'
                    ? {
                          x: { ticks: { color }, grid: { display: false } },
                          y: { beginAtZero: true, ticks: { color, precision: 0 }, grid: { color: lineColor } },
                      }
                    : undefined,
        };
    }

    /**
     * Colours repeat after the eighth value: index 8 gives 8 % 8 = 0, the first colour again.
     */
    private getData(): Chart['data'] {
        return {
            labels: this.labels,
            datasets: [
                { data: this.data, backgroundColor: this.data.map((_, index) => COLORS[index % COLORS.length]) },
            ],
        };
    }
}
