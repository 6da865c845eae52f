import { Injectable } from '@angular/core';
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { makeSingleton } from '@core/singletons/singletons';

/** Opens addresses that teachers have put into a course. */
@Injectable({ providedIn: 'root' })
export class AddonModUrlHelperProvider {
    /** In the app if it can show what is there, else in the browser. */
    async open(url: string): Promise<void> {
        await CoreContentLinksHelper.openLink(url, true);
    }
}

export const AddonModUrlHelper = makeSingleton(AddonModUrlHelperProvider);
