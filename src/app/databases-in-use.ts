/*
 * Starts a tiny app of its own that tells the user that the app is open in another window and
 * offers to try again. It gets just the providers that this one screen needs, without routes or
 * features. The button loads the page anew, which runs the whole start again.
 */
import { Component, provideZoneChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { IonApp } from '@ionic/angular/ion-app';

import { TranslateService } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { provideTranslations } from '@core/singletons/translate';
import { provideScreenKit } from '@core/utils/screen-kit';

/**
 * The selector is the same as that of the real root component, so the message is drawn into the
 * same element of the page.
 */
@Component({
    selector: 'app-root',
    imports: [CoreEmptyBoxComponent, IonApp, PAGE_PARTS],
    template: `
        <ion-app>
            <ion-content>
                <core-empty-box
                    class="core-empty-box-clickable"
                    icon="fas-window-restore"
                    [message]="'core.openinotherwindow' | translate"
                >
                    <ion-button (click)="tryAgain()">{{ 'core.tryagain' | translate }}</ion-button>
                </core-empty-box>
            </ion-content>
        </ion-app>
    `,
})
class DatabasesInUseComponent {
    tryAgain(): void {
        location.reload();
    }
}

/** Takes the place of the app, which can't start while another window has its databases. */
export async function showDatabasesInUse(): Promise<void> {
    // The language can be set only after this, as the injector exists once the small app has
    // started.
    const { injector } = await bootstrapApplication(DatabasesInUseComponent, {
        providers: [provideZoneChangeDetection(), provideScreenKit({}), provideTranslations()],
    });

    // The language that the user chose is in the databases.
    injector.get(TranslateService).use(CoreConstants.CONFIG.default_lang);
}
