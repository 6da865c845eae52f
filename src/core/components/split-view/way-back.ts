import { DestroyRef, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { delay, filter, type Subscription, take } from 'rxjs';
import { consumeStoredForm } from '@core/classes/outbox/store-work';
import { CoreNavigator } from '@core/services/navigator';
import { Router } from '@core/singletons/angular';
import { CoreSplitViewComponent } from './split-view';

/**
 * The way back from a page whose work is done, such as a form that was sent: to the page before, or to the list beside it. Whoever
 * has gone elsewhere meanwhile, such as to another tab of the menu, stays there, and leaves the page when they come back to it.
 * It is made where a page sets its fields:
 *
 *     private readonly goBack = makeWayBack();
 *
 * @param isForm Whether the page is a form for something new. After a reload while it was being sent, it is left at once: the
 * page before shows what waits, and the empty form would look as if all were lost.
 */
export function makeWayBack({ isForm = false } = {}): () => Promise<void> {
    const route = inject(ActivatedRoute);
    const splitView = inject(CoreSplitViewComponent, { optional: true });
    let isLeft = false;
    let waiting: Subscription | undefined;
    inject(DestroyRef).onDestroy(() => {
        isLeft = true;
        waiting?.unsubscribe();
    });

    // A navigation that isn't over may itself lead back.
    const isHere = (): boolean => !Router.currentNavigation() && CoreNavigator.isRouteActive(route);
    const goBack = (): Promise<void> =>
        // The form that an item has opened leads back to the item.
        splitView?.outletActivated && !splitView.contentOutlet.canGoBack()
            ? splitView.closeItem()
            : CoreNavigator.back();

    const leave = async (): Promise<void> => {
        if (isLeft) {
            return;
        }
        if (isHere()) {
            await goBack();

            return;
        }

        // A navigation ends right after its last event.
        waiting ??= Router.events.pipe(delay(0), filter(isHere), take(1)).subscribe(() => {
            waiting = undefined;
            void goBack();
        });
    };
    if (isForm && consumeStoredForm()) {
        void leave();
    }

    return leave;
}
