import { Injectable } from '@angular/core';
import { CoreSplashScreen } from '@core/native/splash-screen';

/** Removes the sign of loading that is in the page from the beginning. */
@Injectable({ providedIn: 'root' })
export class SplashScreenMock extends CoreSplashScreen {
    hide(): void {
        document.querySelector('.core-start')?.remove();
    }
}
