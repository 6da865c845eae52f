import { Component, type OnDestroy } from '@angular/core';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreConfig } from '@core/services/config';
import { ModalController } from '@core/singletons/ionic';
import { CoreLoginHelperProvider } from '../../services/login-helper';

/** Tells new users in one look what the app does for them. Shown until it has been closed once. */
@Component({
    selector: 'core-login-site-onboarding',
    imports: [PAGE_PARTS],
    templateUrl: './site-onboarding.html',
    styleUrl: './site-onboarding.scss',
})
export class CoreLoginSiteOnboardingComponent implements OnDestroy {
    ngOnDestroy(): void {
        void CoreConfig.set(CoreLoginHelperProvider.ONBOARDING_DONE, 1);
    }

    async close(): Promise<void> {
        await ModalController.dismiss();
    }
}
