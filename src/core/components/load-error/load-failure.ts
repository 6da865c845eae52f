import { Component, inject, Input } from '@angular/core';
import type { AnyLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreLoadErrorComponent } from './load-error';

/** Tells what a `CoreLoader` couldn't load, for screens that show the rest by themselves. Others have `core-loaded`. */
@Component({
    selector: 'core-load-failure',
    imports: [CoreLoadErrorComponent],
    template: `
        @if (by.hasFailed && !by.isWaiting && !isToldAround && (!side || side === (by.isLoaded ? 'above' : 'below'))) {
            <core-load-error
                [byHand]="by.isLoaded"
                [inline]="by.isLoaded"
                [message]="by.failure"
                [retry]="isQuiet => by.retry(isQuiet)"
            />
        }
    `,
})
export class CoreLoadFailureComponent {
    @Input({ required: true }) by!: AnyLoader;

    /**
     * Where it stands, if the screen has a title that is always there. Such a screen has one on each side: the notice belongs
     * above older content, and what takes the place of missing content below the title.
     */
    @Input() side?: 'above' | 'below';

    private readonly around = inject(CoreLoadedComponent, { optional: true });

    /** When all on the screen is from before, one notice says it. */
    protected get isToldAround(): boolean {
        return this.by.isLoaded && !!this.around?.by.hasFailed;
    }
}
