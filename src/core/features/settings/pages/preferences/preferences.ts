import { type AfterViewInit, Component, inject, type OnDestroy, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonBackButton } from '@ionic/angular/ion-back-button';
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
import type { Subscription } from 'rxjs';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreSplitViewComponent, CoreSplitViewMode } from '@core/components/split-view/split-view';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreSites } from '@core/services/sites';
import { CoreSettingsHandlersSource } from '../../classes/settings-handlers-source';
import { CoreSettingsSyncAccountComponent } from '../../components/sync-account/sync-account';
import { CoreSettingsDelegate, type SettingsHandlerData } from '../../services/settings-delegate';

/** What the user can set for the account in use. */
@Component({
    selector: 'page-core-site-preferences',
    imports: [
        ...[CoreFaIconDirective, CoreSplitViewComponent, CoreSettingsSyncAccountComponent, TranslatePipe],
        ...[
            IonBackButton,
            IonButtons,
            IonContent,
            IonHeader,
            IonIcon,
            IonItem,
            IonLabel,
            IonList,
            IonTitle,
            IonToolbar,
        ],
    ],
    templateUrl: './preferences.html',
})
export class CoreSitePreferencesPage implements AfterViewInit, OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    protected readonly entries = new CoreListItemsManager<SettingsHandlerData>(
        new CoreSettingsHandlersSource(),
        inject(ActivatedRoute),
    );
    protected readonly menuOnly = CoreSplitViewMode.MENU_ONLY;
    protected readonly siteId = CoreSites.getCurrentSiteId();
    private changes?: Subscription;

    async ngAfterViewInit(): Promise<void> {
        // Plug-ins of the site add theirs late.
        this.changes = CoreSettingsDelegate.getHandlersObservable().subscribe(() => void this.entries.reload());
        await this.entries.load();
        await this.entries.start(this.splitView);
    }

    ngOnDestroy(): void {
        this.changes?.unsubscribe();
        this.entries.destroy();
    }
}
