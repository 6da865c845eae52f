import { CoreActionDirective } from './action';
import { CoreAriaButtonClickDirective } from './aria-button';
import { CoreAutoFocusDirective } from './auto-focus';
import { CoreAutoRowsDirective } from './auto-rows';
import { CoreCollapsibleFooterDirective } from './collapsible-footer';
import { CoreCollapsibleHeaderDirective } from './collapsible-header';
import { CoreCollapsibleItemDirective } from './collapsible-item';
import { CoreContentDirective } from './content';
import { CoreDownloadFileDirective } from './download-file';
import { CoreExternalContentDirective } from './external-content';
import { CoreFaIconDirective } from './fa-icon';
import { CoreFabDirective } from './fab';
import { CoreFormatTextDirective } from './format-text';
import { CoreLinkDirective } from './link';
import { CoreLongPressDirective } from './long-press';
import { CoreSwipeDirective } from './swipe';
import { CoreSwipeNavigationDirective } from './swipe-navigation';
import { CoreUpdateNonReactiveAttributesDirective } from './update-non-reactive-attributes';
import { CoreUserLinkDirective } from './user-link';

/** All directives of the kit, for `imports`. */
export const CoreDirectivesModule = [
    CoreActionDirective,
    CoreAriaButtonClickDirective,
    CoreAutoFocusDirective,
    CoreAutoRowsDirective,
    CoreCollapsibleFooterDirective,
    CoreCollapsibleHeaderDirective,
    CoreCollapsibleItemDirective,
    CoreContentDirective,
    CoreDownloadFileDirective,
    CoreExternalContentDirective,
    CoreFaIconDirective,
    CoreFabDirective,
    CoreFormatTextDirective,
    CoreLinkDirective,
    CoreLongPressDirective,
    CoreSwipeDirective,
    CoreSwipeNavigationDirective,
    CoreUpdateNonReactiveAttributesDirective,
    CoreUserLinkDirective,
] as const;
