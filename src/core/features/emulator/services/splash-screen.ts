import { Injectable } from '@angular/core';
import { CoreSplashScreen } from '@core/native/splash-screen';

/** A browser shows the page as soon as there is something to show. */
@Injectable({ providedIn: 'root' })
export class SplashScreenMock extends CoreSplashScreen {
    hide(): void {
        // Nothing covers the page.
    }
}
