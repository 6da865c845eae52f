import { ApplicationRef, createComponent, inject, Injectable } from '@angular/core';
import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import { CoreDatabaseCachingStrategy, CoreDatabaseTableProxy } from '@core/classes/database/database-table-proxy';
import { CoreConstants } from '@core/constants';
import { CoreApp } from '@core/services/app';
import { CoreDom } from '@core/singletons/dom';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreSubscriptions } from '@core/singletons/subscriptions';
import { asyncInstance } from '@core/utils/async-instance';
import { ignoreErrors } from '@core/utils/promises';
import { wait } from '@core/utils/timing';
import type { UserTourHandle, UserTourOptions } from '../classes/options';
import type { CoreUserToursUserTourComponent } from '../components/user-tour/user-tour';
import { APP_SCHEMA, USER_TOURS_TABLE_NAME, type UserTourRow } from './database/user-tours';

const DEFAULT_DELAY = 200;

/** Points out what is new to the user: each tour once, and one at a time. */
@Injectable({ providedIn: 'root' })
export class CoreUserToursService {
    private readonly app = inject(ApplicationRef);
    private readonly table = asyncInstance<CoreDatabaseTable<UserTourRow>>();

    /** All that aren't dismissed, also those whose control hasn't been in view yet. */
    private readonly started = new Set<CoreUserToursUserTourComponent>();

    /** Those whose control has been in view. The first visible one is in front, the others wait. */
    private tours: { component: CoreUserToursUserTourComponent; visible: boolean }[] = [];

    async initializeDatabase(): Promise<void> {
        await ignoreErrors(CoreApp.createTablesFromSchema(APP_SCHEMA));

        this.table.setLazyConstructor(async () => {
            const table = new CoreDatabaseTableProxy<UserTourRow>(
                { cachingStrategy: CoreDatabaseCachingStrategy.Eager },
                CoreApp.getDB(),
                USER_TOURS_TABLE_NAME,
            );
            await table.initialize();

            return table;
        });
    }

    /** Whether the user has still to see the tour. */
    async isPending(id: string): Promise<boolean> {
        return !this.isDisabled(id) && !(await this.table.hasAnyByPrimaryKey({ id }));
    }

    /** Never shows the tour again on this device. */
    async acknowledge(id: string): Promise<void> {
        await this.table.insert({ id, acknowledgedTime: Date.now() });

        // The same control may be on several pages that are open.
        const others = [...this.started].filter(tour => tour.id === id);
        await Promise.all(others.map(tour => tour.dismiss(false)));
    }

    /** Nothing when the user has seen the tour, or tours are switched off. */
    async showIfPending(options: UserTourOptions): Promise<UserTourHandle | null> {
        return (await this.isPending(options.id)) ? this.show(options) : null;
    }

    async show({ delay = DEFAULT_DELAY, watch, ...layout }: UserTourOptions): Promise<UserTourHandle> {
        const [{ CoreUserToursUserTourComponent }] = await Promise.all([
            import('../components/user-tour/user-tour'),
            wait(delay),
        ]);
        const overlay = createComponent(CoreUserToursUserTourComponent, { environmentInjector: this.app.injector });

        Object.assign(overlay.instance, layout);
        this.getContainer().append(overlay.location.nativeElement);
        this.app.attachView(overlay.hostView);
        overlay.changeDetectorRef.detectChanges();
        CoreSubscriptions.once(overlay.instance.afterDismiss, () => {
            overlay.destroy();
            this.updatePage();
        });

        return this.startTour(overlay.instance, watch ?? layout.focus);
    }

    /** Closes the tour in front. */
    async dismiss(acknowledge = true): Promise<void> {
        await this.getForegroundTour()?.dismiss(acknowledge);
        this.updatePage();
    }

    /** Whether the configuration switches off that tour, or all of them. */
    isDisabled(id?: string): boolean {
        const { disableUserTours, disabledUserTours } = CoreConstants.CONFIG;

        return !!disableUserTours || (id !== undefined && !!disabledUserTours?.includes(id));
    }

    /** Shows all tours again. */
    async resetTours(): Promise<void> {
        if (!this.isDisabled()) {
            await this.table.delete();
        }
    }

    private startTour(tour: CoreUserToursUserTourComponent, watch?: HTMLElement): UserTourHandle {
        let stopWatching: (() => void) | undefined;

        this.started.add(tour);
        CoreSubscriptions.once(tour.beforeDismiss, () => {
            stopWatching?.();
            this.started.delete(tour);
            this.tours = this.tours.filter(({ component }) => component !== tour);
            void this.showForegroundTour();
        });

        if (watch) {
            const inViewport = CoreDom.waitToBeInViewport(watch);

            stopWatching = () => inViewport.cancel();
            void inViewport.then(() => {
                stopWatching = CoreDom.watchElementInViewport(watch, isVisible =>
                    isVisible ? this.activateTour(tour) : this.deactivateTour(tour),
                );
                this.activateTour(tour);
            });
        } else {
            this.activateTour(tour);
        }

        return { cancel: () => tour.dismiss(false) };
    }

    private activateTour(tour: CoreUserToursUserTourComponent): void {
        const foreground = this.getForegroundTour();
        if (foreground?.id === tour.id) {
            return;
        }

        const entry = this.tours.find(({ component }) => component === tour);
        if (entry) {
            entry.visible = true;
        } else {
            this.tours.push({ component: tour, visible: true });
        }

        if (this.getForegroundTour() === tour) {
            void foreground?.hide();
            void this.showForegroundTour();
        }
    }

    private deactivateTour(tour: CoreUserToursUserTourComponent): void {
        const entry = this.tours.find(({ component }) => component === tour);
        const wasInFront = this.getForegroundTour() === tour;

        if (entry) {
            entry.visible = false;
        }
        if (wasInFront) {
            void tour.hide().then(() => this.updatePage());
        }
    }

    private getForegroundTour(): CoreUserToursUserTourComponent | undefined {
        return this.tours.find(({ visible }) => visible)?.component;
    }

    private async showForegroundTour(): Promise<void> {
        const tour = this.getForegroundTour();

        try {
            await tour?.show();
            this.updatePage();
        } catch (error) {
            await tour?.dismiss(false);

            throw error;
        }
    }

    /** Keeps keyboards and screen readers to the tour as long as one is shown. */
    private updatePage(): void {
        const page = this.getContainer().querySelector('ion-router-outlet, ion-nav, #ion-view-container-root');

        if (this.getForegroundTour()?.active) {
            page?.setAttribute('aria-hidden', 'true');
            page?.setAttribute('inert', '');
        } else {
            page?.removeAttribute('aria-hidden');
            page?.removeAttribute('inert');
        }
    }

    private getContainer(): Element {
        return document.querySelector('ion-app') ?? document.body;
    }
}

export const CoreUserTours = makeSingleton(CoreUserToursService);
