/*
 * Shows a percentage as a bar and as text, both from the one progress input, and changes colour
 * when it is exactly 100.
 */
import { DecimalPipe } from '@angular/common';
import { Component, Input } from '@angular/core';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { TranslatePipe } from '@ngx-translate/core';

/** How much of a course somebody has done, in per cent. */
@Component({
    selector: 'core-course-progress',
    imports: [DecimalPipe, IonProgressBar, TranslatePipe],
    template: `
        <ion-progress-bar [value]="progress / 100" [attr.aria-label]="'core.course.progress' | translate" />
        <span>{{ 'core.percentagenumber' | translate: { $a: progress | number: '1.0-0' } }}</span>
    `,
    styles: `
        :host {
            display: flex;
            align-items: center;
            gap: var(--core-space-1);
            font-size: var(--core-text-sm);
            color: var(--core-text-soft);
        }

        :host(.core-done) {
            color: var(--core-success);

            ion-progress-bar {
                --progress-background: var(--core-success);
            }
        }

        ion-progress-bar {
            flex: 1;
        }
    `,
    host: { '[class.core-done]': 'progress === 100' },
})
export class CoreCourseProgressComponent {
    /**
     * Expected from 0 to 100. At 62.4 the bar gets 0.624 and the text says 62. At 99.6 the text
     * already says 100, but the colour for done waits for 100 itself.
     */
    @Input({ required: true }) progress!: number;
}
