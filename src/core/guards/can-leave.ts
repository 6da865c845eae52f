import { Injectable } from '@angular/core';
import type { CanDeactivate } from '@angular/router';

/** A page that can refuse to be left, for what the user typed there. */
export interface CanLeave {
    /** Resolves with whether the page may be left. Rejecting keeps it, too. */
    canLeave(): Promise<boolean>;
}

/** Asks a page before it is left. Its route names this guard in `canDeactivate`. */
@Injectable({ providedIn: 'root' })
export class CanLeaveGuard implements CanDeactivate<unknown> {
    async canDeactivate(page: Partial<CanLeave> | null): Promise<boolean> {
        if (!page?.canLeave) {
            return true;
        }

        try {
            return await page.canLeave();
        } catch {
            return false;
        }
    }
}
