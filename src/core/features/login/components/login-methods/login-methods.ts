/*
 * Fetches the sign-in methods of the app and shows a button for each; without any it renders
 * nothing. After that it looks at the current site, and starts the default method by itself if
 * that site's session has ended.
 */
import { Component, type OnInit } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreSites } from '@core/services/sites';
import { CoreLoginHelper } from '../../services/login-helper';
import type { LoginMethod } from '../../services/login-helper/types';

/** Offers the app's own ways to sign in. Somebody whose session has ended goes the usual one without asking. */
@Component({
    selector: 'core-login-methods',
    imports: [BASIC_PARTS],
    template: `
        @if (loginMethods.length) {
            <div class="core-login-options">
                @for (method of loginMethods; track method.label) {
                    <ion-button expand="block" fill="outline" [core-action]="() => method.action()">
                        <ion-icon [name]="method.icon" aria-hidden="true" />
                        {{ method.label | translate }}
                    </ion-button>
                }
            </div>
        }
    `,
    styleUrl: '../../login.scss',
    styles: ':host { display: contents; }',
})
export class CoreLoginMethodsComponent implements OnInit {
    loginMethods: LoginMethod[] = [];

    async ngOnInit(): Promise<void> {
        // Set before the default method is awaited, so the buttons don't have to wait for it.
        this.loginMethods = await CoreLoginHelper.getLoginMethods();

        const defaultMethod = await CoreLoginHelper.getDefaultLoginMethod();

        // Without a current site, or with one still signed in, the choice stays with the user.
        // There may also be no default method, and then nothing is started.
        if (CoreSites.getCurrentSite()?.isLoggedOut()) {
            await defaultMethod?.action();
        }
    }
}
