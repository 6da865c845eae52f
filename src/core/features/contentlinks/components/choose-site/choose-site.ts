import { Component, Input, type OnInit } from '@angular/core';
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
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreLoginSiteNameComponent } from '@core/features/login/components/site-name/site-name';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ModalController } from '@core/singletons/ionic';
import type { ContentLinkAction } from '../../services/contentlinks-delegate';
import { CoreContentLinksHelper } from '../../services/contentlinks-helper';

/** Lists the accounts that can open a link. */
@Component({
    selector: 'core-content-links-choose-site-modal',
    imports: [
        CoreFaIconDirective,
        CoreLoadingComponent,
        CoreLoginSiteNameComponent,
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
    templateUrl: './choose-site.html',
})
export class CoreContentLinksChooseSiteModalComponent implements OnInit {
    @Input() url = '';

    protected sites: SiteSummary[] = [];
    protected loaded = false;
    private action?: ContentLinkAction;

    async ngOnInit(): Promise<void> {
        try {
            this.action = await CoreContentLinksHelper.getFirstValidActionFor(this.url);
            this.sites = await CoreSites.getSites(this.action?.sites ?? []);
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.errorloadingcontent', true);
        }

        this.loaded = true;
    }

    async siteClicked(siteId: string): Promise<void> {
        await ModalController.dismiss();
        await this.action?.action(siteId);
    }

    async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }
}
