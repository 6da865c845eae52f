import { Component, ElementRef, inject, InjectionToken, provideZoneChangeDetection, ViewChild } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { IonApp } from '@ionic/angular/ion-app';
import { IonContent } from '@ionic/angular/ion-content';
import { isUpdatingTables } from '@core/classes/database/update-tables';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { type DatabaseError, DatabaseErrorCode } from '@core/native/database';
import { CoreTranslateService, provideTranslations } from '@core/singletons/translate';

interface StartProblem {
    icon: string;
    /** Language key. */
    message: string;
}

const PROBLEMS: Record<number, StartProblem | undefined> = {
    [DatabaseErrorCode.IN_USE]: { icon: 'fas-window-restore', message: 'core.openinotherwindow' },
    [DatabaseErrorCode.NO_STORAGE]: {
        icon: 'fas-database',
        message: isSecureContext ? 'core.noprivatestorage' : 'core.noprivatestoragehttp',
    },
    [DatabaseErrorCode.QUOTA]: { icon: 'fas-database', message: 'core.errordiskfull' },
};
const UNKNOWN: StartProblem = { icon: 'fas-circle-exclamation', message: 'core.errorstart' };

/** How often it looks whether what older versions have stored is up to date, in milliseconds. Then the rest of the start has its time. */
const UPDATE_PAUSE = 5_000;

const PROBLEM = new InjectionToken<StartProblem>('START_PROBLEM');

@Component({
    selector: 'app-root',
    imports: [CoreEmptyBoxComponent, IonApp, PAGE_PARTS],
    template: `
        <ion-app>
            <ion-content>
                @if (isUpdating) {
                    <core-empty-box [message]="'core.loading' | translate"
                        ><ion-spinner aria-hidden="true"
                    /></core-empty-box>
                } @else {
                    <core-empty-box
                        class="core-empty-box-clickable"
                        [icon]="problem.icon"
                        [message]="problem.message | translate"
                    >
                        <!-- eslint-disable-next-line no-restricted-syntax -- what the app can't start without may be what is missing -->
                        <ion-button (click)="tryAgain()">{{ 'core.tryagain' | translate }}</ion-button>
                    </core-empty-box>
                }
            </ion-content>
        </ion-app>
    `,
})
class StartProblemComponent {
    protected readonly problem = inject(PROBLEM);

    /** Another try would begin with that anew, perhaps for ever. */
    protected isUpdating = false;

    @ViewChild(IonContent, { read: ElementRef }) private content?: ElementRef<HTMLElement>;

    constructor() {
        this.look();
    }

    tryAgain(): void {
        location.reload();
    }

    private look(): void {
        this.isUpdating = this.problem === UNKNOWN && isUpdatingTables();
        // The app takes the place of the content.
        if (this.content?.nativeElement.isConnected ?? true) {
            setTimeout(() => this.look(), UPDATE_PAUSE);
        }
    }
}

/** Takes the place of the app when it can't start, and says why. The app has set up Ionic, and may still come. */
export async function showStartProblem(error: unknown): Promise<void> {
    const problem = PROBLEMS[(error as Partial<DatabaseError> | null)?.code ?? 0] ?? UNKNOWN;
    const { injector } = await bootstrapApplication(StartProblemComponent, {
        providers: [provideZoneChangeDetection(), provideTranslations(), { provide: PROBLEM, useValue: problem }],
    });

    // The language that the user chose is in the databases.
    const { default_lang } = CoreConstants.CONFIG;
    const translate = injector.get(CoreTranslateService);
    const texts = (await translate.loadTexts(default_lang)) as Record<string, string>;
    translate.setFallbackLang(texts['core.parentlanguage'] || 'en');
    translate.use(default_lang);
}
