import {
    type AfterViewInit,
    Component,
    ElementRef,
    HostBinding,
    inject,
    Input,
    type OnDestroy,
    type OnInit,
    ViewChild,
} from '@angular/core';
import { ActivatedRoute, type ActivatedRouteSnapshot, NavigationEnd } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import type { BackButtonEvent } from '@ionic/core';
import { BehaviorSubject, filter, type Observable, type Subscription } from 'rxjs';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';
import { NgZone, Router } from '@core/singletons/angular';
import { BackPriority } from '@core/utils/back-button';

/** What somebody does with an item that they read. A click is heard in the list, too. */
const USES = ['keydown', 'pointerdown', 'wheel'];

export enum CoreSplitViewMode {
    MENU_ONLY = 'menu-only',
    CONTENT_ONLY = 'content-only',
    MENU_AND_CONTENT = 'menu-and-content',
}

/**
 * Shows a list and, where there is room, the opened item beside it. The items' routes are below that of the list on tablets,
 * and beside it on phones, where an item opens as a page of its own:
 *
 *     <ion-content><core-split-view placeholderText="…"><ion-list>…</ion-list></core-split-view></ion-content>
 */
@Component({
    selector: 'core-split-view',
    imports: [CoreEmptyBoxComponent, IonRouterOutlet, PAGE_PARTS],
    template: `
        <ion-content class="menu" [attr.role]="outletActivated ? 'region' : 'main'">
            <ng-content />
        </ion-content>
        <ion-router-outlet class="content-outlet" />
        @if (placeholderText) {
            <core-empty-box
                class="content-placeholder"
                icon="fas-circle-arrow-left"
                [message]="placeholderText | translate"
                [flipIconRtl]="true"
            />
        }
    `,
    styleUrl: './split-view.scss',
})
export class CoreSplitViewComponent implements AfterViewInit, OnDestroy, OnInit {
    @ViewChild(IonContent) menuContent!: IonContent;
    @ViewChild(IonRouterOutlet) contentOutlet!: IonRouterOutlet;
    @ViewChild(IonRouterOutlet, { read: ElementRef }) private readonly side!: ElementRef<HTMLElement>;

    /** Language key of what stands beside the list while no item is open. */
    @Input() placeholderText = '';

    /** Which sides are shown. Unless given, what is open and the room decide. */
    @Input() mode?: CoreSplitViewMode;

    readonly nativeElement: HTMLElement = inject(ElementRef).nativeElement;
    private readonly outletRouteSubject = new BehaviorSubject<ActivatedRouteSnapshot | null>(null);
    readonly outletRouteObservable: Observable<ActivatedRouteSnapshot | null> = this.outletRouteSubject.asObservable();
    private readonly subscriptions: Subscription[] = [];
    private readonly destroyed = new AbortController();

    /** Somebody has asked for the item, also by a link, or used the one that opened by itself. */
    private isUsed = false;
    private readonly ownNavigation = Router.currentNavigation()?.id;

    private readonly route = inject(ActivatedRoute);
    /** What was open when somebody left the page with the list, such as for another tab of the menu. */
    private leftItem: ActivatedRouteSnapshot | null = null;
    private isPageLeft = false;

    @HostBinding('class')
    protected get className(): string {
        const mode = this.mode ?? this.getLayoutMode();

        return this.outletActivated ? `${mode} outlet-activated` : mode;
    }

    /** The item that is open beside the list. */
    get outletRoute(): ActivatedRouteSnapshot | null {
        return this.outletRouteSubject.value;
    }

    get outletActivated(): boolean {
        return this.outletRoute !== null;
    }

    /** Whether it is itself the item of another list. */
    get isNested(): boolean {
        return !!this.nativeElement.parentElement?.closest('core-split-view');
    }

    /** Leaves the list alone, as going back does on a phone. */
    async closeItem(): Promise<void> {
        if (this.outletRoute) {
            await CoreNavigator.navigate(CoreNavigator.getRouteFullPath(this.outletRoute.parent), { reset: true });
        }
    }

    ngOnInit(): void {
        // The list scrolls by itself, and headers follow it instead of the content around.
        const frame = this.nativeElement.closest('ion-content');
        if (frame) {
            frame.classList.add('disable-scroll-y');
            frame.scrollY = false;
        }
    }

    ngAfterViewInit(): void {
        void this.leaveMainToContents();

        const update = (): void => {
            const route = this.contentOutlet.isActivated ? this.contentOutlet.activatedRoute.snapshot : null;
            if (route && !this.outletActivated) {
                if (!this.isLeftItem(route)) {
                    this.isUsed = !this.isOpeningItem();
                }
                this.leftItem = null;
            } else if (!route && this.outletRoute && !CoreNavigator.isRouteActive(this.route)) {
                this.leftItem = this.outletRoute;
            }
            this.outletRouteSubject.next(route);
            this.showFrame();
        };

        this.subscriptions.push(
            // Other events come when the item has been drawn. Until then the list would take the side for empty.
            this.contentOutlet.stackWillChange.subscribe(update),
            // Where another item takes its place, the outlet isn't empty for longer than this.
            this.contentOutlet.deactivateEvents.subscribe(() => queueMicrotask(update)),
            this.contentOutlet.stackDidChange.subscribe(update),
            CoreScreen.layoutObservable.subscribe(() => this.followLayout()),
            Router.events.pipe(filter(event => event instanceof NavigationEnd)).subscribe(() => this.followPage()),
        );

        const { signal } = this.destroyed;
        this.nativeElement.addEventListener('click', event => this.clicked(event), { capture: true, signal });
        NgZone.runOutsideAngular(() =>
            USES.forEach(name =>
                this.side.nativeElement.addEventListener(name, () => (this.isUsed = true), { passive: true, signal }),
            ),
        );
        document.addEventListener('ionBackButton', event => this.backButtonClicked(event as BackButtonEvent), {
            signal,
        });
    }

    ngOnDestroy(): void {
        this.subscriptions.forEach(subscription => subscription.unsubscribe());
        this.destroyed.abort();
    }

    /** The page's own content is but a frame here. Ionic marks it as the page's main part once it has drawn it. */
    private async leaveMainToContents(): Promise<void> {
        const frame = this.nativeElement.closest('ion-content');

        await frame?.getScrollElement();
        frame?.removeAttribute('role');
    }

    /** Whether the list opens an item by itself: that takes the place of the list's own address. */
    private isOpeningItem(): boolean {
        const navigation = Router.currentNavigation();

        return !!navigation?.extras.replaceUrl && navigation.id !== this.ownNavigation;
    }

    private isLeftItem(route: ActivatedRouteSnapshot): boolean {
        return (
            !!this.leftItem && CoreNavigator.getRouteFullPath(route) === CoreNavigator.getRouteFullPath(this.leftItem)
        );
    }

    /** The main menu remembers only the page with the list. Whoever comes back to it finds the item beside it again. */
    private followPage(): void {
        const isOpen = CoreNavigator.isRouteActive(this.route);
        const isBack = isOpen && this.isPageLeft;
        this.isPageLeft = !isOpen;

        if (!isBack || !CoreScreen.isTablet || this.contentOutlet.isActivated) {
            return;
        }
        if (this.leftItem) {
            void CoreNavigator.navigate(CoreNavigator.getRouteFullPath(this.leftItem), {
                params: this.leftItem.queryParams,
                animated: false,
                replace: true,
            });
        } else {
            // The list may not have had the time to open its first item.
            this.outletRouteSubject.next(null);
        }
    }

    /** A device that is turned has no room for both sides any more. What somebody reads or writes stays. */
    private followLayout(): void {
        this.showFrame();
        if (this.isItemAlone() && !this.isUsed && this.nativeElement.checkVisibility()) {
            void this.closeItem();
        }
    }

    /** An item without its list is a page of its own, with its own header. */
    private showFrame(): void {
        this.nativeElement
            .closest('ion-content')
            ?.parentElement?.classList.toggle('core-frame-of-item', this.isItemAlone());
    }

    /** The way back from an item without its list leads to the list. */
    private clicked(event: Event): void {
        this.isUsed = true;
        if (this.isItemAlone() && (event.target as Element).closest('.ion-page:not(.can-go-back) ion-back-button')) {
            event.preventDefault();
            event.stopPropagation();
            void this.closeItem();
        }
    }

    private backButtonClicked({ detail }: BackButtonEvent): void {
        if (this.isItemAlone() && !this.contentOutlet.canGoBack() && this.nativeElement.checkVisibility()) {
            // Isn't waited for: the item may ask before it is left, and its question goes away by the same button.
            detail.register(BackPriority.SPLIT_VIEW_ITEM, () => void this.closeItem());
        }
    }

    private isItemAlone(): boolean {
        return !this.mode && this.getLayoutMode() === CoreSplitViewMode.CONTENT_ONLY;
    }

    private getLayoutMode(): CoreSplitViewMode {
        if (CoreScreen.isTablet) {
            return CoreSplitViewMode.MENU_AND_CONTENT;
        }

        return this.outletActivated ? CoreSplitViewMode.CONTENT_ONLY : CoreSplitViewMode.MENU_ONLY;
    }
}
