/*
 * Shows the current user's picture as a round button that opens the account menu in a side modal.
 * Whether it is visible is settled once, when the component starts, from the site's info and from
 * the outlet around it; without site info nothing is rendered. The menu's code is imported when
 * the button is pressed, and a user tour is tied to the button.
 */
import { booleanAttribute, Component, inject, Input, type OnInit } from '@angular/core';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import type { SiteInfo } from '@core/classes/site/types';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { UserTourAlignment, UserTourSide } from '@core/features/usertours/classes/options';
import { CoreUserTourDirective } from '@core/features/usertours/directives/user-tour';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreMainMenuUserMenuTourComponent } from '../user-menu-tour/user-menu-tour';

/** The user's picture in the header of a tab's first page: opens the menu of the account. */
@Component({
    selector: 'core-user-menu-button',
    imports: [BASIC_PARTS, CoreUserAvatarComponent, CoreUserTourDirective],
    template: `
        @if (siteInfo && (alwaysShow || isMainScreen)) {
            <button
                type="button"
                [userTour]="userTour"
                [attr.aria-label]="'core.user.useraccount' | translate"
                [core-action]="event => openUserMenu(event)"
            >
                <core-user-avatar
                    class="core-bar-button-image"
                    aria-hidden="true"
                    [user]="siteInfo"
                    [linkProfile]="false"
                />
            </button>
        }
    `,
    styles: `
        button {
            display: grid;
            place-items: center;
            width: var(--core-touch);
            height: var(--core-touch);
            padding: 0;
            border: 0;
            border-radius: 50%;
            background: none;
            cursor: pointer;
        }

        core-user-avatar {
            --core-avatar-size: 36px;
        }
    `,
})
export class CoreMainMenuUserButtonComponent implements OnInit {
    /**
     * Shows the button on pages with a way back too. The bare attribute in a template is enough,
     * as booleanAttribute turns an empty text into true.
     */
    @Input({ transform: booleanAttribute }) alwaysShow = false;

    /**
     * Kept in a field so that the directive gets the same object at every change detection.
     */
    protected readonly userTour = {
        id: 'user-menu',
        component: CoreMainMenuUserMenuTourComponent,
        side: UserTourSide.Bottom,
        alignment: UserTourAlignment.End,
    };
    protected siteInfo?: SiteInfo;
    protected isMainScreen = false;
    /**
     * Optional, because the button may stand outside of an outlet. There is nothing to go back to
     * then, and the page counts as a main screen.
     */
    private readonly outlet = inject(IonRouterOutlet, { optional: true });

    ngOnInit(): void {
        this.siteInfo = CoreSites.getCurrentSite()?.getInfo();
        // The first page of a tab has no page below it: canGoBack gives false and isMainScreen
        // becomes true. It isn't read again, so pages that open on top later don't hide the button
        // here.
        this.isMainScreen = !this.outlet?.canGoBack();
    }

    async openUserMenu(event: Event): Promise<void> {
        // The press is used up here and must not set off what lies around the button in the
        // header.
        event.preventDefault();
        event.stopPropagation();

        // The import happens on the press, so pages with this button don't load the menu along
        // with it.
        const { CoreMainMenuUserMenuComponent } = await import('../user-menu/user-menu');
        await CoreDomUtils.openSideModal({
            component: CoreMainMenuUserMenuComponent,
            cssClass: 'core-modal-lateral core-modal-lateral-sm',
        });
    }
}
