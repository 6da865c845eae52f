import { Injectable } from '@angular/core';
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';

/** Opens addresses that teachers have put into a course. */
@Injectable({ providedIn: 'root' })
export class AddonModUrlHelperProvider {
    /** In the app if it can show what is there, else in the browser. */
    async open(url: string): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading();

        try {
            if (!(await ignoreErrors(CoreContentLinksHelper.handleLink(url, undefined, true, true), false))) {
                await ignoreErrors(CoreSites.getCurrentSite()?.openInBrowserWithAutoLogin(url));
            }
        } finally {
            await modal.dismiss();
        }
    }
}

export const AddonModUrlHelper = makeSingleton(AddonModUrlHelperProvider);
