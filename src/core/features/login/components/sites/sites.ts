import { Component, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { ModalController } from '@core/singletons/ionic';
import { CoreLoginHelper } from '../../services/login-helper';
import type { GroupedAccounts } from '../../services/login-helper/types';
import { CoreLoginAccountsListComponent } from '../accounts-list/accounts-list';
import { CoreLoginSiteNameComponent } from '../site-name/site-name';

/** Lets somebody who is signed in go on with another account. A modal: closes with true when they do. */
@Component({
    selector: 'core-login-sites',
    imports: [
        CoreFaIconDirective,
        CoreLoadingComponent,
        CoreLoginAccountsListComponent,
        CoreLoginSiteNameComponent,
        CoreUserAvatarComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonIcon,
        IonItem,
        IonLabel,
        IonList,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
    templateUrl: './sites.html',
})
export class CoreLoginSitesComponent implements OnInit {
    accounts?: GroupedAccounts;
    protected isEditing = false;

    async ngOnInit(): Promise<void> {
        this.accounts = await CoreLoginHelper.getAccountsList(CoreSites.getCurrentSiteId());
    }

    async choose({ id }: SiteSummary): Promise<void> {
        await this.close(true);
        await CoreNavigator.navigateToSiteHome({ siteId: id });
    }

    async add(): Promise<void> {
        await this.close(true);
        await CoreLoginHelper.goToAddSite(true, true);
    }

    async close(hasLeft = false): Promise<void> {
        await ModalController.dismiss(hasLeft);
    }

    protected toggleEdit(): void {
        this.isEditing = !this.isEditing;
    }

    protected get hasOthers(): boolean {
        return !!this.accounts && this.accounts.count > (this.accounts.currentSite ? 1 : 0);
    }
}
