import { type DestroyRef, Injectable } from '@angular/core';
import {
    type ActivatedRouteSnapshot,
    type CanDeactivate,
    NavigationEnd,
    type RouterStateSnapshot,
} from '@angular/router';
import { CoreNavigator } from '@core/services/navigator';
import { Router } from '@core/singletons/angular';

/** A page that can refuse to be left, for what the user typed there. */
export interface CanLeave {
    /**
     * Whether what was typed comes back when the page is opened again, as long as `canLeave` hasn't been called. Nobody is asked then
     * on the way to another tab of the menu, since each keeps its pages, nor to sign in again, to agree to a new policy or to
     * complete a profile, which leads back to the page.
     */
    readonly keepsDraft?: boolean;

    /**
     * Resolves with whether the page may be left. Rejecting keeps it, too. Who has followed a link comes back to the same page: what
     * it still needs, such as chosen files, goes by `endWithPage`.
     */
    canLeave(): Promise<boolean>;
}

/** Asks a page before it is left. Its route names this guard in `canDeactivate`. */
@Injectable({ providedIn: 'root' })
export class CanLeaveGuard implements CanDeactivate<unknown> {
    async canDeactivate(
        page: Partial<CanLeave> | null,
        _route?: ActivatedRouteSnapshot,
        state?: Pick<RouterStateSnapshot, 'url'>,
        next?: Pick<RouterStateSnapshot, 'url'>,
    ): Promise<boolean> {
        if (!page?.canLeave || (page.keepsDraft && isPassing(state?.url, next?.url))) {
            return true;
        }

        try {
            return await page.canLeave();
        } catch {
            return false;
        }
    }
}

/**
 * For `canLeave`: runs when the page that is being left is destroyed. Who comes back to it before goes on writing, and may have
 * to sign in again, which destroys the page as well.
 */
export function endWithPage(page: DestroyRef, end: () => void): void {
    const { url } = Router;
    const stop = page.onDestroy(() => {
        navigations.unsubscribe();
        end();
    });
    const navigations = Router.events.subscribe(event => {
        if (event instanceof NavigationEnd && event.urlAfterRedirects === url) {
            navigations.unsubscribe();
            stop();
        }
    });
}

/** Whether the user comes back to the page, or finds it as it is. */
function isPassing(from = '', to = ''): boolean {
    const [tab, next] = [from, to].map(url => CoreNavigator.getMainMenuTabFromPath(url));

    return /^\/(login|user\/completeprofile)\b/.test(to) || (!!tab && !!next && tab !== next);
}
