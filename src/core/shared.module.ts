import { CommonModule } from '@angular/common';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreComponentsModule } from './components/components.module';
import { CoreDirectivesModule } from './directives/directives.module';
import { CorePipesModule } from './pipes/pipes.module';

/**
 * The whole kit, for the `imports` of templates that aren't known before the app runs. Screens of the app import what they
 * use, and the kit's own pieces never this.
 */
export const CoreSharedModule = [
    CommonModule,
    TranslatePipe,
    CoreComponentsModule,
    CoreDirectivesModule,
    CorePipesModule,
] as const;
