import { Injectable } from '@angular/core';
import type { ActivatedRouteSnapshot, CanDeactivate, RouterStateSnapshot } from '@angular/router';

/** A page that can refuse to be left, for what the user typed there. */
export interface CanLeave {
    /**
     * Whether what was typed comes back when the page is opened again, as long as `canLeave` hasn't been called. Nobody is asked then
     * on the way to sign in again, or to agree to a new policy, which leads back to the page.
     */
    readonly keepsDraft?: boolean;

    /** Resolves with whether the page may be left. Rejecting keeps it, too. */
    canLeave(): Promise<boolean>;
}

/** Asks a page before it is left. Its route names this guard in `canDeactivate`. */
@Injectable({ providedIn: 'root' })
export class CanLeaveGuard implements CanDeactivate<unknown> {
    async canDeactivate(
        page: Partial<CanLeave> | null,
        _route?: ActivatedRouteSnapshot,
        _state?: RouterStateSnapshot,
        next?: Pick<RouterStateSnapshot, 'url'>,
    ): Promise<boolean> {
        if (!page?.canLeave || (page.keepsDraft && next?.url.startsWith('/login/'))) {
            return true;
        }

        try {
            return await page.canLeave();
        } catch {
            return false;
        }
    }
}
