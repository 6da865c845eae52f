import { Component } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUserToursStepComponent } from '@core/features/usertours/components/step/step';

/** Tells what is behind the user's picture. */
@Component({
    selector: 'core-mainmenu-user-menu-tour',
    imports: [BASIC_PARTS, CoreUserToursStepComponent],
    template: `
        <core-user-tours-step [heading]="'core.mainmenu.usermenutourtitle' | translate">
            {{ 'core.mainmenu.usermenutourdescription' | translate }}
        </core-user-tours-step>
    `,
})
export class CoreMainMenuUserMenuTourComponent {}
