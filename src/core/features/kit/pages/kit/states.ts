/*
 * Shows an empty box, a loading indicator and a load error together. The button inside the loading
 * part and the retry of the error both run the same function, which pretends to load by switching
 * one flag off and on again.
 */
import { Component } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS } from '@core/components/parts';

/** What stands in place of contents: there are none, they are on their way, or they can't be loaded. */
@Component({
    selector: 'core-kit-states',
    imports: [BASIC_PARTS, CoreEmptyBoxComponent, CoreLoadErrorComponent, CoreLoadingComponent],
    template: `
        <section>
            <h2>Nothing yet, and not yet</h2>
            <core-empty-box icon="fas-inbox" message="No messages" [inline]="true" />
            <core-loading [hideUntil]="isLoaded" [fullscreen]="false">
                <ion-button fill="outline" [core-action]="() => load()">Load it again</ion-button>
            </core-loading>
            <core-load-error [retry]="load" />
        </section>
    `,
})
export class CoreKitStatesComponent {
    protected isLoaded = true;

    /**
     * An arrow function, because the template hands it over as a value for the retry and it would
     * lose its component as a plain method. The contents are hidden for 1.5 seconds.
     */
    protected readonly load = async (): Promise<void> => {
        this.isLoaded = false;
        await new Promise(resolve => setTimeout(resolve, 1500));
        this.isLoaded = true;
    };
}
