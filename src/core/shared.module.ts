// The framework's own package under another name: what only these templates use would come with the first page.
import {
    AsyncPipe,
    CurrencyPipe,
    DatePipe,
    DecimalPipe,
    I18nPluralPipe,
    I18nSelectPipe,
    JsonPipe,
    KeyValuePipe,
    LowerCasePipe,
    NgClass,
    NgComponentOutlet,
    NgForOf,
    NgIf,
    NgPlural,
    NgPluralCase,
    NgStyle,
    NgSwitch,
    NgSwitchCase,
    NgSwitchDefault,
    NgTemplateOutlet,
    PercentPipe,
    SlicePipe,
    TitleCasePipe,
    UpperCasePipe,
} from 'common-for-templates';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreComponentsModule } from './components/components.module';
import { CoreDirectivesModule } from './directives/directives.module';
import { CorePipesModule } from './pipes/pipes.module';

/** One by one: a template that is compiled while the built app runs gets nothing out of `CommonModule`. */
const COMMON_PARTS = [
    AsyncPipe,
    CurrencyPipe,
    DatePipe,
    DecimalPipe,
    I18nPluralPipe,
    I18nSelectPipe,
    JsonPipe,
    KeyValuePipe,
    LowerCasePipe,
    NgClass,
    NgComponentOutlet,
    NgForOf,
    NgIf,
    NgPlural,
    NgPluralCase,
    NgStyle,
    NgSwitch,
    NgSwitchCase,
    NgSwitchDefault,
    NgTemplateOutlet,
    PercentPipe,
    SlicePipe,
    TitleCasePipe,
    UpperCasePipe,
] as const;

/**
 * The whole kit, for the `imports` of templates that aren't known before the app runs. Screens of the app import what they
 * use, and the kit's own pieces never this.
 */
export const CoreSharedModule = [
    COMMON_PARTS,
    TranslatePipe,
    CoreComponentsModule,
    CoreDirectivesModule,
    CorePipesModule,
] as const;
