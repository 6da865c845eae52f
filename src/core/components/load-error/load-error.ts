import { booleanAttribute, Component, ElementRef, inject, Input, type OnDestroy, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { NgZone } from '@core/singletons/angular';
import { ignoreErrors } from '@core/utils/promises';

/**
 * Stands in place of what couldn't be loaded, or above what there is of it, with a way to try again. When the device has a
 * new connection, that happens by itself, once, as soon as somebody sees it.
 */
@Component({
    selector: 'core-load-error',
    imports: [BASIC_PARTS, CoreEmptyBoxComponent],
    template: `
        @if (inline) {
            <div class="notice">
                <p>{{ message || ('core.errorloadingcontent' | translate) }}</p>
                <ion-button fill="clear" [core-action]="() => tryAgain()">{{ 'core.tryagain' | translate }}</ion-button>
            </div>
        } @else {
            <core-empty-box
                class="core-empty-box-clickable"
                icon="fas-cloud"
                [message]="message || ('core.errorloadingcontent' | translate)"
            >
                <ion-button fill="outline" [core-action]="() => tryAgain()">{{
                    'core.tryagain' | translate
                }}</ion-button>
            </core-empty-box>
        }
    `,
    styleUrl: './load-error.scss',
    // Screen readers read it out when it comes.
    host: { role: 'alert' },
})
export class CoreLoadErrorComponent implements OnDestroy, OnInit {
    /** The reason, if it is known. */
    @Input() message = '';

    /** Whether there is something else around it: then it takes little room. */
    @Input({ transform: booleanAttribute }) inline = false;

    /** Whether only people try again: it begins an attempt, or changes what they have before them. */
    @Input({ transform: booleanAttribute }) byHand = false;

    /** Loads it again. A quiet try interrupts nobody when it fails. */
    @Input({ required: true }) retry!: (isQuiet?: boolean) => unknown;

    private isSeen = false;
    private isConnectionNew = false;
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly view = new IntersectionObserver(entries => {
        this.isSeen = !!entries.at(-1)?.isIntersecting;
        this.useNewConnection();
    });
    private readonly connections = CoreNetwork.onChange().subscribe(() => {
        this.isConnectionNew = CoreNetwork.isOnline();
        this.useNewConnection();
    });

    ngOnInit(): void {
        this.view.observe(this.element);
    }

    ngOnDestroy(): void {
        this.view.disconnect();
        this.connections.unsubscribe();
    }

    /** What is stored may be why it has failed. */
    protected async tryAgain(): Promise<void> {
        const load = async (): Promise<unknown> => this.retry();
        const site = CoreSites.getCurrentSite();

        await (site ? site.readAnew(load) : load());
    }

    private useNewConnection(): void {
        if (this.isConnectionNew && this.isSeen && !this.byHand) {
            this.isConnectionNew = false;
            void ignoreErrors(NgZone.run(async () => this.retry(true)));
        }
    }
}
