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
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreSettingsSectionsSource, type SettingsSection } from '../../classes/settings-sections-source';

/** The sections of the app's settings, for everybody who has the app. */
@Component({
    selector: 'page-core-settings-index',
    imports: [
        ...[CoreFaIconDirective, CoreSplitViewComponent, TranslatePipe],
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
    templateUrl: './index.html',
})
export class CoreSettingsIndexPage implements AfterViewInit, OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    protected readonly sections = new CoreListItemsManager<SettingsSection>(
        new CoreSettingsSectionsSource(),
        inject(ActivatedRoute),
    );

    async ngAfterViewInit(): Promise<void> {
        await this.sections.load();
        await this.sections.start(this.splitView);
    }

    ngOnDestroy(): void {
        this.sections.destroy();
    }
}
