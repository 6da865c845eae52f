import { Injectable } from '@angular/core';
import { CoreIconBadge } from '@core/native/badge';

/** A page has no icon on the home screen. */
@Injectable({ providedIn: 'root' })
export class IconBadgeMock extends CoreIconBadge {
    async set(): Promise<void> {
        // Nothing to do.
    }
}
