import { makeEnvironmentProviders } from '@angular/core';
import { CoreClipboard } from '@core/native/clipboard';
import { CoreFileOpener } from '@core/native/file-opener';
import { CoreFileSystem } from '@core/native/file-system';
import { CoreFileTransfer } from '@core/native/file-transfer';
import { CoreNativeGeolocation } from '@core/native/geolocation';
import { CoreInAppBrowser } from '@core/native/in-app-browser';
import { CoreNativeLocalNotifications } from '@core/native/local-notifications';
import { CorePermissions } from '@core/native/permissions';
import { CoreSecureStore } from '@core/native/secure-store';
import { CoreZip } from '@core/native/zip';
import { ClipboardMock } from './services/clipboard';
import { FileOpenerMock } from './services/file-opener';
import { FileMock } from './services/file-system';
import { FileTransferMock } from './services/file-transfer';
import { GeolocationMock } from './services/geolocation';
import { InAppBrowserMock } from './services/in-app-browser';
import { LocalNotificationsMock } from './services/local-notifications';
import { PermissionsMock } from './services/permissions';
import { SecureStoreMock } from './services/secure-store';
import { ZipMock } from './services/zip';

/** Puts the browser's implementations behind the native capabilities. */
export const CoreEmulatorModule = makeEnvironmentProviders([
    { provide: CoreClipboard, useExisting: ClipboardMock },
    { provide: CoreFileOpener, useExisting: FileOpenerMock },
    { provide: CoreFileSystem, useExisting: FileMock },
    { provide: CoreFileTransfer, useExisting: FileTransferMock },
    { provide: CoreInAppBrowser, useExisting: InAppBrowserMock },
    { provide: CoreNativeGeolocation, useExisting: GeolocationMock },
    { provide: CoreNativeLocalNotifications, useExisting: LocalNotificationsMock },
    { provide: CorePermissions, useExisting: PermissionsMock },
    { provide: CoreSecureStore, useExisting: SecureStoreMock },
    { provide: CoreZip, useExisting: ZipMock },
]);
