import { Component, ElementRef, inject, type OnDestroy } from '@angular/core';
import { NavigationError } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { filter } from 'rxjs';
import { isUpdatingTables } from '@core/classes/database/update-tables';
import { Router } from '@core/singletons/angular';

/** How long the first page may take, in milliseconds. */
const PATIENCE = 20_000;

/** How long an offer that may no longer be needed can stand, in milliseconds. */
const PAUSE = 500;

/**
 * Offers to load the app anew as long as its first page is missing: the page's code may be gone, or never come through a network
 * that is nearly dead.
 */
@Component({
    selector: 'app-missing-page',
    imports: [TranslatePipe],
    template: `
        @if (isMissing) {
            <div role="alert">
                <p>{{ 'core.errorstart' | translate }}</p>
                <button type="button" (click)="reload()">{{ 'core.tryagain' | translate }}</button>
            </div>
        }
    `,
    styleUrl: './missing-page.scss',
})
export class MissingPageComponent implements OnDestroy {
    protected isMissing = false;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private timer = setTimeout(() => this.look(), PATIENCE);
    private readonly failures = Router.events
        .pipe(filter(event => event instanceof NavigationError))
        .subscribe(() => this.look());

    ngOnDestroy(): void {
        clearTimeout(this.timer);
        this.failures.unsubscribe();
    }

    protected reload(): void {
        location.reload();
    }

    /** Until there is a page. */
    private look(): void {
        const isPageShown = this.isPageShown();
        this.isMissing = !isPageShown && !isUpdatingTables();
        clearTimeout(this.timer);
        if (!isPageShown) {
            this.timer = setTimeout(() => this.look(), PAUSE);
        } else {
            this.failures.unsubscribe();
        }
    }

    /** One can be there, and still be invisible. */
    private isPageShown(): boolean {
        const contents = this.element.parentElement?.querySelectorAll('ion-content') ?? [];

        return [...contents].some(content =>
            content.checkVisibility({ opacityProperty: true, visibilityProperty: true }),
        );
    }
}
