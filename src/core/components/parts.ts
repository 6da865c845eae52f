import { IonBackButton } from '@ionic/angular/ion-back-button';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardContent } from '@ionic/angular/ion-card-content';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreActionDirective } from '@core/directives/action';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreSearchFieldNameDirective } from '@core/directives/search-field-name';

// Ionic's pieces by theme, for the `imports` of components. The compiler keeps those that a template uses, so a list
// adds nothing to the app. Imported by itself is what few templates need, and what only a `@defer` block uses: it comes later
// that way.

/** What nearly every template uses: texts, icons, buttons. */
export const BASIC_PARTS = [
    CoreActionDirective,
    CoreFaIconDirective,
    IonButton,
    IonIcon,
    IonSpinner,
    TranslatePipe,
] as const;

/** The frame of a page or dialog, and the basic parts. */
export const PAGE_PARTS = [
    BASIC_PARTS,
    IonBackButton,
    IonButtons,
    IonContent,
    IonFooter,
    IonHeader,
    IonRefresher,
    IonRefresherContent,
    IonTitle,
    IonToolbar,
] as const;

export const LIST_PARTS = [
    IonBadge,
    IonCard,
    IonCardContent,
    IonChip,
    IonItem,
    IonLabel,
    IonList,
    IonProgressBar,
] as const;

export const FORM_PARTS = [
    CoreSearchFieldNameDirective,
    IonCheckbox,
    IonInput,
    IonRadio,
    IonRadioGroup,
    IonSearchbar,
    IonSelect,
    IonSelectOption,
    IonTextarea,
    IonToggle,
] as const;
