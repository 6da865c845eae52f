/*
 * Shows a loading sign while it navigates to the main menu with the reset option; it starts this
 * as soon as the page initialises and keeps no state of its own.
 */
import { Component, type OnInit } from '@angular/core';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';

/** Builds the main menu anew, for instance in another language. */
@Component({
    selector: 'page-core-mainmenu-reload',
    imports: [CoreLoadingComponent, PAGE_PARTS],
    template: '<ion-content><core-loading /></ion-content>',
})
export class CoreMainMenuReloadPage implements OnInit {
    ngOnInit(): void {
        void CoreNavigator.navigate('/main', { reset: true });
    }
}
