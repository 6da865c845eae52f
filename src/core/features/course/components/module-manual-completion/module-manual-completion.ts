import { Component, EventEmitter, Input, Output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreEvents } from '@core/singletons/events';
import { CoreCourseHelper } from '../../services/course-helper';
import {
    CoreCourseCompletionMode,
    CoreCourseModuleCompletionStatus,
    CoreCourseModuleCompletionTracking,
    type ModuleCompletionData,
} from '../../services/types';

/** Ticks an activity off, or takes the tick away. */
@Component({
    selector: 'core-course-module-manual-completion',
    imports: [CoreFaIconDirective, IonButton, IonIcon, TranslatePipe],
    template: `
        @if (isManual) {
            @if (completion!.istrackeduser !== false) {
                <ion-button
                    size="small"
                    [fill]="isDone ? 'solid' : 'outline'"
                    [color]="isDone ? 'success' : 'primary'"
                    [attr.aria-label]="
                        (isDone
                            ? 'core.course.completion_manual:aria:done'
                            : 'core.course.completion_manual:aria:markdone'
                        ) | translate: { $a: moduleName }
                    "
                    [attr.aria-pressed]="isDone"
                    (click)="completionClicked($event)"
                >
                    <ion-icon slot="start" [name]="isDone ? 'fas-check' : 'far-circle'" aria-hidden="true" />
                    {{
                        (isDone ? 'core.course.completion_manual:done' : 'core.course.completion_manual:markdone')
                            | translate
                    }}
                </ion-button>
            }
            @if (completion!.offline) {
                <span class="core-completion-offline">{{ 'core.course.manualcompletionnotsynced' | translate }}</span>
            }
        }
    `,
    styles: `
        :host {
            display: inline-flex;
            flex-wrap: wrap;
            gap: var(--core-space-1);
            align-items: center;
        }

        .core-completion-offline {
            font-size: var(--core-text-xs);
            color: var(--core-warning);
        }
    `,
})
export class CoreCourseModuleManualCompletionComponent {
    @Input() completion?: ModuleCompletionData;
    @Input() moduleName?: string;
    @Input() mode = CoreCourseCompletionMode.FULL;
    @Output() readonly completionChanged = new EventEmitter<ModuleCompletionData>();

    protected get isManual(): boolean {
        return this.completion?.tracking === CoreCourseModuleCompletionTracking.COMPLETION_TRACKING_MANUAL;
    }

    protected get isDone(): boolean {
        return this.completion?.state === CoreCourseModuleCompletionStatus.COMPLETION_COMPLETE;
    }

    async completionClicked(event: Event): Promise<void> {
        const { completion } = this;

        if (completion && (await CoreCourseHelper.changeManualCompletion(completion, event))) {
            CoreEvents.trigger(CoreEvents.MANUAL_COMPLETION_CHANGED, { completion });
            this.completionChanged.emit(completion);
        }
    }
}
