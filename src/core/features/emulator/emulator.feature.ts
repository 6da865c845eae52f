import { makeEnvironmentProviders } from '@angular/core';
import { CoreClipboard } from '@core/native/clipboard';
import { CoreFileOpener } from '@core/native/file-opener';
import { CoreNativeGeolocation } from '@core/native/geolocation';
import { CoreInAppBrowser } from '@core/native/in-app-browser';
import { CoreNativeLocalNotifications } from '@core/native/local-notifications';
import { CoreSecureStore } from '@core/native/secure-store';
import { ClipboardMock } from './services/clipboard';
import { FileOpenerMock } from './services/file-opener';
import { GeolocationMock } from './services/geolocation';
import { InAppBrowserMock } from './services/in-app-browser';
import { LocalNotificationsMock } from './services/local-notifications';
import { SecureStoreMock } from './services/secure-store';

/** Puts the browser's implementations behind the native capabilities. */
export const CoreEmulatorModule = makeEnvironmentProviders([
    { provide: CoreClipboard, useExisting: ClipboardMock },
    { provide: CoreFileOpener, useExisting: FileOpenerMock },
    { provide: CoreInAppBrowser, useExisting: InAppBrowserMock },
    { provide: CoreNativeGeolocation, useExisting: GeolocationMock },
    { provide: CoreNativeLocalNotifications, useExisting: LocalNotificationsMock },
    { provide: CoreSecureStore, useExisting: SecureStoreMock },
]);
