/*
 * Shows a list of actions in a popover and runs the chosen one. open() passes the choices in and
 * waits; choose() closes the popover with the tapped choice, which comes back to open() as its
 * result.
 */
import { Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreDomUtils } from '@core/services/utils/dom';
import { PopoverController } from '@core/singletons/ionic';

/**
 * Labels must differ within one menu, as the template tracks the entries by them.
 */
export interface MenuChoice {
    icon: string;

    /** Language key. */
    label: string;
    run(): Promise<unknown>;
}

/** Lists what can be done with something, such as a post. */
@Component({
    selector: 'core-choice-menu',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        <ion-list>
            @for (choice of choices; track choice.label) {
                <ion-item button lines="none" [detail]="false" [core-action]="() => choose(choice)">
                    <ion-icon slot="start" [name]="choice.icon" aria-hidden="true" />
                    <ion-label>{{ choice.label | translate }}</ion-label>
                </ion-item>
            }
        </ion-list>
    `,
})
export class CoreChoiceMenuComponent {
    @Input({ required: true }) choices!: MenuChoice[];

    /** Opens the menu, and does what the user chooses. */
    static async open(event: Event | undefined, choices: MenuChoice[]): Promise<void> {
        const choice = await CoreDomUtils.openPopover<MenuChoice>({
            component: CoreChoiceMenuComponent,
            componentProps: { choices },
            event,
        });

        // Runs after the popover has given its result, and not at all if it was closed without a
        // choice. A failure of run() reaches the caller of open().
        await choice?.run();
    }

    protected async choose(choice: MenuChoice): Promise<void> {
        await PopoverController.dismiss(choice);
    }
}
