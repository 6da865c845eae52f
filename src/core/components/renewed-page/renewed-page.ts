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
import { ActivatedRoute, type Route } from '@angular/router';
import { distinctUntilChanged, map, type Subscription } from 'rxjs';
import type { CanLeave } from '@core/guards/can-leave';

type Page = Type<unknown>;

/**
 * A route whose page belongs to one account or site. The router keeps an open page when a link changes only the query, and
 * what is typed there for the new account would go to the old one.
 *
 * @param param The query parameter that names the account or site. For each new value the page is created anew.
 */
export function renewedPageRoute(param: string, load: () => Page | Promise<Page>): Route {
    return {
        component: CoreRenewedPage,
        data: { param },
        resolve: { page: load },
        runGuardsAndResolvers: 'paramsOrQueryParamsChange',
    };
}

/** Holds the page of a `renewedPageRoute`. */
@Component({ selector: 'core-renewed-page', template: '<ng-container #place />' })
export class CoreRenewedPage implements CanLeave, OnDestroy, OnInit {
    @ViewChild('place', { read: ViewContainerRef, static: true }) private readonly place!: ViewContainerRef;

    private readonly route = inject(ActivatedRoute);
    private page?: ComponentRef<Partial<CanLeave>>;
    private links?: Subscription;

    get keepsDraft(): boolean {
        return !!this.page?.instance.keepsDraft;
    }

    ngOnInit(): void {
        const { page, param } = this.route.snapshot.data as { page: Type<Partial<CanLeave>>; param: string };

        this.links = this.route.queryParams
            .pipe(
                map(params => params[param]),
                distinctUntilChanged(),
            )
            .subscribe(() => {
                this.place.clear();
                this.page = this.place.createComponent(page);
                (this.page.location.nativeElement as HTMLElement).classList.add('ion-page');
            });
    }

    ngOnDestroy(): void {
        this.links?.unsubscribe();
    }

    async canLeave(): Promise<boolean> {
        return (await this.page?.instance.canLeave?.()) ?? true;
    }
}
