/*
 * Hands the app's configuration to the template and opens the address of the privacy policy, taken
 * from that same configuration, in a browser.
 */
import { Component } from '@angular/core';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreUtils } from '@core/services/utils/utils';

/** Which app this is, and what it does with personal data. */
@Component({
    selector: 'page-core-settings-about',
    imports: [LIST_PARTS, PAGE_PARTS],
    templateUrl: './about.html',
})
export class CoreSettingsAboutPage {
    protected readonly config = CoreConstants.CONFIG;

    protected async openPrivacyPolicy(): Promise<void> {
        await CoreUtils.openInBrowser(this.config.privacypolicy);
    }
}
