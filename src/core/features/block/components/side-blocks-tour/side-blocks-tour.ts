import { Component } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUserToursStepComponent } from '@core/features/usertours/components/step/step';

/** Tells where the blocks of the dashboard are. */
@Component({
    selector: 'core-block-side-blocks-tour',
    imports: [BASIC_PARTS, CoreUserToursStepComponent],
    template: `
        <core-user-tours-step [heading]="'core.block.tour_navigation_dashboard_title' | translate">
            {{ 'core.block.tour_navigation_dashboard_content' | translate }}
        </core-user-tours-step>
    `,
})
export class CoreBlockSideBlocksTourComponent {}
