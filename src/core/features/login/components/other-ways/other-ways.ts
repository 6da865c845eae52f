/*
 * Lines up a button for scanning a QR code, the app's own methods and the site's identity
 * providers, in this order. The first and the last only report the choice to the parent through
 * events, and the parent acts on it. The methods in the middle run their own actions inside their
 * component.
 */
import { Component, EventEmitter, Input, Output } from '@angular/core';
import type { SiteIdentityProvider } from '@core/classes/site/types';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreLoginMethodsComponent } from '../login-methods/login-methods';

/** The ways to sign in beside name and password. */
@Component({
    selector: 'core-login-other-ways',
    imports: [BASIC_PARTS, CoreLoginMethodsComponent],
    template: `
        @if (showScanQR) {
            <div class="core-login-options">
                <ion-button expand="block" fill="outline" [core-action]="() => scanQR.emit()">
                    <ion-icon name="fas-qrcode" aria-hidden="true" />
                    {{ 'core.scanqr' | translate }}
                </ion-button>
            </div>
        }
        <core-login-methods />
        @if (identityProviders.length) {
            <section class="core-login-options">
                <h2>{{ (isAlone ? 'core.login.signinwith' : 'core.login.orsigninwith') | translate }}</h2>
                @for (provider of identityProviders; track provider.url) {
                    <ion-button expand="block" fill="outline" [core-action]="() => chooseProvider.emit(provider)">
                        @if (provider.iconurl) {
                            <img #icon [src]="provider.iconurl" alt="" (error)="icon.hidden = true" />
                        }
                        {{ provider.name }}
                    </ion-button>
                }
            </section>
        }
    `,
    styleUrl: '../../login.scss',
    styles: ':host { display: contents; }',
})
export class CoreLoginOtherWaysComponent {
    /**
     * An empty list hides the whole section with its heading. The entries are tracked by their
     * address, which therefore has to differ between them. If an icon can't be loaded it is
     * hidden, and the button remains with the name.
     */
    @Input() identityProviders: SiteIdentityProvider[] = [];
    @Input() showScanQR = false;
    /** There is no form before them. */
    @Input() isAlone = false;

    /**
     * Hands over the whole provider, as the parent needs more than its name to open the page.
     */
    @Output() readonly chooseProvider = new EventEmitter<SiteIdentityProvider>();
    /**
     * Carries no value: the tap is all there is to tell.
     */
    @Output() readonly scanQR = new EventEmitter<void>();
}
