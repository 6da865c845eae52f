import {
    Component,
    type ComponentRef,
    inject,
    type OnDestroy,
    type OnInit,
    type Type,
    ViewChild,
    ViewContainerRef,
} from '@angular/core';
import { ActivatedRoute, type Params, type Route } from '@angular/router';
import { distinctUntilChanged, map, type Subscription } from 'rxjs';
import type { CanLeave } from '@core/guards/can-leave';
import { Router } from '@core/singletons/angular';
import { followParams, isTarget } from '@core/utils/routes';

/** What the outlet and the guard call on a page. */
interface Page extends CanLeave {
    ionViewWillEnter(): void;
    ionViewDidEnter(): void;
    ionViewWillLeave(): void;
    ionViewDidLeave(): void;
}

interface PageDescription {
    page: Type<Partial<Page>>;
    names: string[];
}

/**
 * A route whose page is created anew for other query parameters: the router keeps an open page when a link changes only the
 * query. For pages that belong to one account or person, such as forms. Where the route has `CanLeaveGuard`, the page is asked
 * first. Pages that only read something use `CoreLoader.follow`.
 *
 * @param names The query parameters that say what the page belongs to.
 */
export function renewedPageRoute(names: string[], load: () => Type<unknown> | Promise<Type<unknown>>): Route {
    return {
        component: CoreRenewedPage,
        resolve: { renewedPage: async () => ({ page: await load(), names }) },
        runGuardsAndResolvers: 'paramsOrQueryParamsChange',
    };
}

/** Holds the page of a `renewedPageRoute`. */
@Component({ selector: 'core-renewed-page', template: '<ng-container #place />' })
export class CoreRenewedPage implements Page, OnDestroy, OnInit {
    @ViewChild('place', { read: ViewContainerRef, static: true }) private readonly place!: ViewContainerRef;

    private readonly route = inject(ActivatedRoute);
    private readonly description: PageDescription = this.route.snapshot.data['renewedPage'];
    private ref?: ComponentRef<Partial<Page>>;
    private links?: Subscription;

    get keepsDraft(): boolean {
        return !!this.page?.keepsDraft;
    }

    private get page(): Partial<Page> | undefined {
        return this.ref?.instance;
    }

    ngOnInit(): void {
        this.links = followParams(this.route)
            .pipe(
                map(params => this.describe(params)),
                distinctUntilChanged(),
            )
            .subscribe(() => {
                this.place.clear();
                this.ref = this.place.createComponent(this.description.page);
                (this.ref.location.nativeElement as HTMLElement).classList.add('ion-page');
            });
    }

    ngOnDestroy(): void {
        this.links?.unsubscribe();
    }

    async canLeave(): Promise<boolean> {
        const { snapshot } = this.route;
        const params = Router.currentNavigation()?.finalUrl?.queryParams;
        const isKept = !!params && isTarget(snapshot) && this.describe(params) === this.describe(snapshot.queryParams);

        return isKept || ((await this.page?.canLeave?.()) ?? true);
    }

    ionViewWillEnter(): void {
        this.page?.ionViewWillEnter?.();
    }

    ionViewDidEnter(): void {
        this.page?.ionViewDidEnter?.();
    }

    ionViewWillLeave(): void {
        this.page?.ionViewWillLeave?.();
    }

    ionViewDidLeave(): void {
        this.page?.ionViewDidLeave?.();
    }

    private describe(params: Params): string {
        return this.description.names.map(name => params[name] ?? '').join('\n');
    }
}
