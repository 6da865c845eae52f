import { CoreButtonWithSpinnerComponent } from './button-with-spinner/button-with-spinner';
import { CoreChartComponent } from './chart/chart';
import { CoreChronoComponent } from './chrono/chrono';
import { CoreComboboxComponent } from './combobox/combobox';
import { CoreContextMenuComponent } from './context-menu/context-menu';
import { CoreContextMenuItemComponent } from './context-menu/context-menu-item';
import { CoreDynamicComponent } from './dynamic-component/dynamic-component';
import { CoreEmptyBoxComponent } from './empty-box/empty-box';
import { CoreFileComponent } from './file/file';
import { CoreGroupSelectorComponent } from './group-selector/group-selector';
import { CoreIframeComponent } from './iframe/iframe';
import { CoreInfiniteLoadingComponent } from './infinite-loading/infinite-loading';
import { CoreLoadingComponent } from './loading/loading';
import { CoreLocalFileComponent } from './local-file/local-file';
import { CoreMarkRequiredComponent } from './mark-required/mark-required';
import { CoreNavBarButtonsComponent } from './navbar-buttons/navbar-buttons';
import { CoreNavigationBarComponent } from './navigation-bar/navigation-bar';
import { CoreRecaptchaComponent } from './recaptcha/recaptcha';
import { CoreSendMessageFormComponent } from './send-message-form/send-message-form';
import { CoreShowPasswordComponent } from './show-password/show-password';
import { CoreSpacerComponent } from './spacer/spacer';
import { CoreSplitViewComponent } from './split-view/split-view';
import { CoreStyleComponent } from './style/style';
import { CoreSwipeSlidesComponent } from './swipe-slides/swipe-slides';
import { CoreTabsOutletComponent } from './tabs-outlet/tabs-outlet';
import { CoreTabComponent } from './tabs/tab';
import { CoreTabsComponent } from './tabs/tabs';
import { CoreTimerComponent } from './timer/timer';
import { CoreUserAvatarComponent } from './user-avatar/user-avatar';

/** All components of the kit that templates use, for `imports`. */
export const CoreComponentsModule = [
    CoreButtonWithSpinnerComponent,
    CoreChartComponent,
    CoreChronoComponent,
    CoreComboboxComponent,
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreDynamicComponent,
    CoreEmptyBoxComponent,
    CoreFileComponent,
    CoreGroupSelectorComponent,
    CoreIframeComponent,
    CoreInfiniteLoadingComponent,
    CoreLoadingComponent,
    CoreLocalFileComponent,
    CoreMarkRequiredComponent,
    CoreNavBarButtonsComponent,
    CoreNavigationBarComponent,
    CoreRecaptchaComponent,
    CoreSendMessageFormComponent,
    CoreShowPasswordComponent,
    CoreSpacerComponent,
    CoreSplitViewComponent,
    CoreStyleComponent,
    CoreSwipeSlidesComponent,
    CoreTabComponent,
    CoreTabsComponent,
    CoreTabsOutletComponent,
    CoreTimerComponent,
    CoreUserAvatarComponent,
] as const;
