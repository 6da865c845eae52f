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
import type { ActivatedRouteSnapshot } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { BehaviorSubject, type Observable, type Subscription } from 'rxjs';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';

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

    /** Language key of what stands beside the list while no item is open. */
    @Input() placeholderText = '';

    /** Which sides are shown. Unless given, what is open and the room decide. */
    @Input() mode?: CoreSplitViewMode;

    readonly nativeElement: HTMLElement = inject(ElementRef).nativeElement;
    private readonly outletRouteSubject = new BehaviorSubject<ActivatedRouteSnapshot | null>(null);
    readonly outletRouteObservable: Observable<ActivatedRouteSnapshot | null> = this.outletRouteSubject.asObservable();
    private readonly subscriptions: Subscription[] = [];
    private layoutMode = this.getLayoutMode();

    @HostBinding('class')
    protected get className(): string {
        const mode = this.mode ?? this.layoutMode;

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

        const update = (): void =>
            this.outletRouteSubject.next(
                this.contentOutlet.isActivated ? this.contentOutlet.activatedRoute.snapshot : null,
            );

        this.subscriptions.push(
            // Other events come when the item has been drawn. Until then the list would take the side for empty.
            this.contentOutlet.stackWillChange.subscribe(update),
            // Where another item takes its place, the outlet isn't empty for longer than this.
            this.contentOutlet.deactivateEvents.subscribe(() => queueMicrotask(update)),
            this.contentOutlet.stackDidChange.subscribe(update),
            CoreScreen.layoutObservable.subscribe(() => (this.layoutMode = this.getLayoutMode())),
        );
    }

    ngOnDestroy(): void {
        this.subscriptions.forEach(subscription => subscription.unsubscribe());
    }

    /** The page's own content is but a frame here. The kit marks it as the page's main part once it has drawn it. */
    private async leaveMainToContents(): Promise<void> {
        const frame = this.nativeElement.closest('ion-content');

        await frame?.getScrollElement();
        frame?.removeAttribute('role');
    }

    private getLayoutMode(): CoreSplitViewMode {
        return CoreScreen.isTablet ? CoreSplitViewMode.MENU_AND_CONTENT : CoreSplitViewMode.MENU_ONLY;
    }
}
