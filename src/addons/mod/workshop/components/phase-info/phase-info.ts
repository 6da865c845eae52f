/*
 * Draws the tasks of one phase as a list, each with an icon for its state, and emits a task when
 * the user picks one that can be run. What happens with it is up to the parent that listens to
 * `run`. A phase without tasks hides the whole element.
 */
import { Component, EventEmitter, Input, Output } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { WORKSHOP_TASK_STATES } from '@core/site-protocol/workshop';
import type { WorkshopPhaseInfo, WorkshopPhaseTask } from '../../services/types';

/**
 * The texts are translation keys, read out by screen readers in place of the icon, which is hidden
 * from them. An empty text leaves that element out.
 */
const STATES: Record<string, { icon: string; text: string; color: string }> = {
    [WORKSHOP_TASK_STATES.DONE]: {
        icon: 'fas-circle-check',
        text: 'addon.mod_workshop.taskdone',
        color: 'success',
    },
    [WORKSHOP_TASK_STATES.MISSED]: {
        icon: 'fas-circle-xmark',
        text: 'addon.mod_workshop.taskmissed',
        color: 'danger',
    },
    [WORKSHOP_TASK_STATES.INFO]: { icon: 'fas-circle-info', text: '', color: 'medium' },
};

/**
 * Stands for a task whose state has no entry in `STATES`, and gives `getState` its return type.
 */
const OPEN = { icon: 'far-circle', text: 'addon.mod_workshop.taskopen', color: 'medium' };

/** What a phase asks the user to do. */
@Component({
    selector: 'addon-mod-workshop-phase',
    imports: [BASIC_PARTS, CoreFormatTextDirective, LIST_PARTS],
    template: `
        <ion-list class="core-card-list">
            @for (task of phase.tasks; track $index) {
                <ion-item
                    class="ion-text-wrap"
                    [button]="canRun(task)"
                    [detail]="canRun(task)"
                    [core-action]="() => canRun(task) && run.emit(task)"
                >
                    <ion-icon
                        slot="start"
                        [name]="getState(task).icon"
                        [color]="getState(task).color"
                        aria-hidden="true"
                    />
                    <ion-label>
                        <core-format-text [text]="task.title" />
                        @if (getState(task).text) {
                            <span class="sr-only">{{ getState(task).text | translate }}</span>
                        }
                        @if (task.details) {
                            <p><core-format-text [text]="task.details" /></p>
                        }
                    </ion-label>
                </ion-item>
            }
        </ion-list>
    `,
    host: { '[hidden]': '!phase.tasks.length' },
    styles: `
        ion-list.core-card-list {
            margin: 0;
        }
    `,
})
export class AddonModWorkshopPhaseComponent {
    @Input({ required: true }) phase!: WorkshopPhaseInfo;

    /** The tasks that can be begun from here, by their codes. Others open on the site, where they have a page there. */
    @Input() own: string[] = [];
    /**
     * Whether anybody listens matters as well: without a listener, `canRun` turns every task into
     * plain text.
     */
    @Output() readonly run = new EventEmitter<WorkshopPhaseTask>();

    /**
     * Decides both how an item looks and whether a click does anything. `submit` depends on `own`
     * alone, so a link doesn't make it available when the code isn't listed there. Other tasks
     * need a link that isn't empty.
     */
    protected canRun({ code, link }: WorkshopPhaseTask): boolean {
        return this.run.observed && (code === 'submit' ? this.own.includes(code) : !!link);
    }

    protected getState({ completed }: WorkshopPhaseTask): typeof OPEN {
        // A missing state is looked up as an empty text, since undefined can't be used as a key by
        // its type. What the table doesn't know falls back to `OPEN`, so the template can read an
        // icon and colour without a check.
        return STATES[completed ?? ''] ?? OPEN;
    }
}
