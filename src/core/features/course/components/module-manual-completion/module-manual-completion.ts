/*
 * Shows the button with which the user marks a manually tracked activity as done, and a hint while
 * the record is marked as offline. A click goes to the course helper; if that reports success, an
 * event tells the other buttons of the same activity and an output tells the parent. The buttons
 * match by cmid and write the new state into their own completion record, from which the getters
 * read.
 */
import { Component, EventEmitter, Input, type OnChanges, type OnDestroy, Output } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUpdateNonReactiveAttributesDirective } from '@core/directives/update-non-reactive-attributes';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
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
    imports: [BASIC_PARTS, CoreUpdateNonReactiveAttributesDirective],
    template: `
        @if (isManual) {
            @if (completion!.istrackeduser !== false) {
                <ion-button
                    size="small"
                    [fill]="isDone ? 'solid' : 'outline'"
                    [class.core-done]="isDone"
                    [attr.aria-label]="
                        (isDone
                            ? 'core.course.completion_manual:aria:done'
                            : 'core.course.completion_manual:aria:markdone'
                        ) | translate: { $a: plainName }
                    "
                    [attr.aria-pressed]="isDone"
                    [core-action]="event => completionClicked(event)"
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
            position: relative;
            z-index: 1;
            display: flex;
            flex-wrap: wrap;
            gap: var(--core-space-1);
            align-items: center;
            justify-self: start;
        }

        :host(:empty) {
            display: none;
        }

        .core-done {
            // On some phones, Ionic covers a button with its own blue while it is pressed or has the focus.
            --background-activated-opacity: 0.1;
            --background-focused-opacity: 0.1;
            --background-hover-opacity: 0.1;
            --background: var(--core-success-soft);
            --color: var(--core-success);
        }

        .core-completion-offline {
            font-size: var(--core-text-xs);
            color: var(--core-warning);
        }
    `,
})
export class CoreCourseModuleManualCompletionComponent implements OnChanges, OnDestroy {
    /**
     * This object is changed in place when an event arrives, so whoever passed it in sees the new
     * state as well.
     */
    @Input() completion?: ModuleCompletionData;
    @Input() moduleName?: string;
    @Input() mode = CoreCourseCompletionMode.FULL;
    @Output() readonly completionChanged = new EventEmitter<ModuleCompletionData>();

    /** Screen readers read out all that is in a label. */
    protected plainName = '';

    /** The activity's own screen has such a button too, with a record of its own. */
    private readonly changeObserver: ListenerHandle = CoreEvents.on(
        CoreEvents.MANUAL_COMPLETION_CHANGED,
        ({ completion }) => {
            // A record without a cmid matches nothing, so two such records can't be taken for the
            // same activity.
            if (this.completion?.cmid && completion.cmid === this.completion.cmid) {
                // An event without a state leaves the old one, while a state of 0 is taken over,
                // since ?? gives way only to null and undefined.
                this.completion.state = completion.state ?? this.completion.state;
                // Copied even when undefined, which takes the hint away once the change is no
                // longer offline.
                this.completion.offline = completion.offline;
            }
        },
    );

    /**
     * Inside this condition the template reads completion without a check, so it must be false
     * when there is no record.
     */
    protected get isManual(): boolean {
        return this.completion?.tracking === CoreCourseModuleCompletionTracking.COMPLETION_TRACKING_MANUAL;
    }

    protected get isDone(): boolean {
        // Only the plain complete state counts, not those that tell of a pass or a fail.
        return this.completion?.state === CoreCourseModuleCompletionStatus.COMPLETION_COMPLETE;
    }

    /**
     * Runs at every change of the inputs. The label keeps the former name until the new one is
     * ready.
     */
    async ngOnChanges(): Promise<void> {
        this.plainName = await getPlainName(this.moduleName);
    }

    ngOnDestroy(): void {
        // The events outlive the component: without this, the handler would go on running and keep
        // the component in memory.
        this.changeObserver.off();
    }

    async completionClicked(event: Event): Promise<void> {
        const { completion } = this;

        // With a falsy result from the helper nothing is sent out, so the other buttons and the
        // parent stay as they are.
        if (completion && (await CoreCourseHelper.changeManualCompletion(completion, event))) {
            // This component hears its own event too. As long as its input is still this record,
            // that only copies the values onto themselves.
            CoreEvents.trigger(CoreEvents.MANUAL_COMPLETION_CHANGED, { completion });
            this.completionChanged.emit(completion);
        }
    }
}
