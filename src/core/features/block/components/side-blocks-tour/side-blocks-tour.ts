import { Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreUserToursStepComponent } from '@core/features/usertours/components/step/step';

/** Tells where the blocks of the dashboard are. */
@Component({
    selector: 'core-block-side-blocks-tour',
    imports: [CoreUserToursStepComponent, TranslatePipe],
    template: `
        <core-user-tours-step [heading]="'core.block.tour_navigation_dashboard_title' | translate">
            {{ 'core.block.tour_navigation_dashboard_content' | translate }}
        </core-user-tours-step>
    `,
})
export class CoreBlockSideBlocksTourComponent {}
