import { Component, type OnInit } from '@angular/core';
import { IonBackButton } from '@ionic/angular/ion-back-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreSettingsSyncAccountComponent } from '../../components/sync-account/sync-account';

/** Synchronises the accounts of the device when the user asks for it. */
@Component({
    selector: 'page-core-settings-synchronization',
    imports: [
        ...[CoreEmptyBoxComponent, CoreLoadingComponent, CoreSettingsSyncAccountComponent, TranslatePipe],
        ...[IonBackButton, IonButtons, IonContent, IonHeader, IonList, IonTitle, IonToolbar],
    ],
    templateUrl: './synchronization.html',
})
export class CoreSettingsSynchronizationPage implements OnInit {
    protected sites: SiteSummary[] = [];
    protected loaded = false;

    async ngOnInit(): Promise<void> {
        try {
            const sites = await CoreSites.getSites();
            this.sites = await Promise.all(
                sites.map(async site => ({ ...site, siteName: await getPlainName(site.siteName) })),
            );
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        }

        this.loaded = true;
    }
}
