/*
 * Lists the phases of a workshop in a modal, marks the current one and hands a chosen task back to
 * whoever opened it. Each phase is drawn by `AddonModWorkshopPhaseComponent`, whose `run` event
 * ends in `close`. The modal doesn't carry out the task itself: it is dismissed with it, and the
 * opener acts on the result.
 */
import { Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import type { AddonModWorkshopPhase } from '@core/site-protocol/workshop';
import { ModalController } from '@core/singletons/ionic';
import type { WorkshopPhaseInfo, WorkshopPhaseTask } from '../../services/types';
import { AddonModWorkshopPhaseComponent } from './phase-info';

/** All phases of a workshop, and what each asks for. */
@Component({
    selector: 'addon-mod-workshop-phase-info',
    imports: [AddonModWorkshopPhaseComponent, BASIC_PARTS, LIST_PARTS, PAGE_PARTS],
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-title>
                    <h1>{{ 'addon.mod_workshop.userplan' | translate }}</h1>
                </ion-title>
                <ion-buttons slot="end">
                    <ion-button fill="clear" [core-action]="() => close()">{{ 'core.close' | translate }}</ion-button>
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <div class="core-column">
                @for (phase of phases; track phase.code) {
                    <section [attr.aria-current]="phase.code === workshopPhase ? 'step' : null">
                        <h2>
                            {{ phase.title }}
                            @if (phase.code === workshopPhase) {
                                <ion-badge>{{ 'addon.mod_workshop.now' | translate }}</ion-badge>
                            }
                        </h2>
                        <addon-mod-workshop-phase [phase]="phase" [own]="own" (run)="close($event)" />
                    </section>
                }
            </div>
        </ion-content>
    `,
})
export class AddonModWorkshopPhaseInfoComponent {
    /**
     * Shown in the order given. Their codes must differ, because the template tracks the sections
     * by them.
     */
    @Input({ required: true }) phases!: WorkshopPhaseInfo[];
    /**
     * Compared with each phase's code to set the badge and `aria-current`. If no code matches, no
     * section is marked.
     */
    @Input({ required: true }) workshopPhase!: AddonModWorkshopPhase;

    /** The user's own tasks that can be begun from here. */
    @Input() own: string[] = [];

    /** @param task What the user wants to do now. */
    protected async close(task?: WorkshopPhaseTask): Promise<void> {
        // The close button passes no task, so the opener gets undefined and can tell closing from
        // choosing.
        await ModalController.dismiss(task);
    }
}
