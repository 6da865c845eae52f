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
            min-height: 240px;
            margin-inline: auto;
        }
    `,
})
export class CoreChartComponent implements AfterViewInit, OnChanges, OnDestroy {
    @Input() type: ChartType = 'bar';
    @Input() labels: string[] = [];
    @Input() data: number[] = [];

    /** Height in pixels. */
    @Input() height = 300;

    @ViewChild('canvas') protected canvas?: ElementRef<HTMLCanvasElement>;

    private chart?: Chart;
    private isDestroyed = false;

    get description(): string {
        return this.labels.map((label, index) => `${label}: ${this.data[index] ?? 0}`).join(', ');
    }

    async ngAfterViewInit(): Promise<void> {
        const { Chart } = await import('./chart-loader');
        if (this.isDestroyed || !this.canvas) {
            return;
        }

        const { color, borderColor } = getComputedStyle(this.canvas.nativeElement);
        this.chart = new Chart(this.canvas.nativeElement, {
            type: this.type,
            data: this.getData(),
            options: {
                color,
                maintainAspectRatio: false,
                plugins: { legend: { display: this.type !== 'bar', position: 'bottom', labels: { color } } },
                scales:
                    this.type === 'bar'
                        ? {
                              x: { ticks: { color }, grid: { display: false } },
                              y: { beginAtZero: true, ticks: { color, precision: 0 }, grid: { color: borderColor } },
                          }
                        : undefined,
            },
        });
    }

    ngOnChanges(): void {
        if (this.chart) {
            this.chart.data = this.getData();
            this.chart.update();
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.chart?.destroy();
    }

    private getData(): Chart['data'] {
        return {
            labels: this.labels,
            datasets: [
                { data: this.data, backgroundColor: this.data.map((_, index) => COLORS[index % COLORS.length]) },
            ],
        };
    }
}
