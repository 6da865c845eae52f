/*
 * Binds twenty native capability tokens to browser implementations and registers work to run when
 * the app starts. Code elsewhere injects the abstract token, such as `CoreZip`, and Angular
 * resolves it through `useExisting` to the instance registered under the implementation's own
 * class, here `ZipMock`. Both names therefore share one object and its state, whereas `useClass`
 * would create a second one. Each implementation must itself be injectable, because these entries
 * are only aliases. `emulator.feature.ts` exports a constant of the same name with ten of these
 * bindings and no start callback, so the import path decides which set applies.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreIconBadge } from '@core/native/badge';
import { CoreCamera } from '@core/native/camera';
import { CoreClipboard } from '@core/native/clipboard';
import { CoreNativeDatabase } from '@core/native/database';
import { CoreDevice } from '@core/native/device';
import { CoreFileOpener } from '@core/native/file-opener';
import { CoreFileSystem } from '@core/native/file-system';
import { CoreFileTransfer } from '@core/native/file-transfer';
import { CoreFolderFrames } from '@core/native/folder-frames';
import { CoreNativeGeolocation } from '@core/native/geolocation';
import { CoreInAppBrowser } from '@core/native/in-app-browser';
import { CoreKeyboard } from '@core/native/keyboard';
import { CoreNativeLocalNotifications } from '@core/native/local-notifications';
import { CoreMediaCapture } from '@core/native/media-capture';
import { CoreNativeNetwork } from '@core/native/network';
import { CorePermissions } from '@core/native/permissions';
import { CorePush } from '@core/native/push';
import { CoreSecureStore } from '@core/native/secure-store';
import { CoreSplashScreen } from '@core/native/splash-screen';
import { CoreZip } from '@core/native/zip';
import { onAppStart } from '@core/utils/feature';
import { colorWindowBar } from './classes/window-bar';
import { CameraMock } from './services/camera';
import { ClipboardMock } from './services/clipboard';
import { DatabaseMock } from './services/database';
import { DeviceMock } from './services/device';
import { CoreEmulatorHelper } from './services/emulator-helper';
import { FileOpenerMock } from './services/file-opener';
import { FileMock } from './services/file-system';
import { FileTransferMock } from './services/file-transfer';
import { FolderFramesMock } from './services/folder-frames';
import { GeolocationMock } from './services/geolocation';
import { IconBadgeMock } from './services/icon-badge';
import { InAppBrowserMock } from './services/in-app-browser';
import { KeyboardMock } from './services/keyboard';
import { LocalNotificationsMock } from './services/local-notifications';
import { MediaCaptureMock } from './services/media-capture';
import { NetworkMock } from './services/network';
import { PermissionsMock } from './services/permissions';
import { PushMock } from './services/push';
import { SecureStoreMock } from './services/secure-store';
import { SplashScreenMock } from './services/splash-screen';
import { ZipMock } from './services/zip';

/** Puts the browser's implementations behind the native capabilities. */
export const CoreEmulatorModule = makeEnvironmentProviders([
    { provide: CoreCamera, useExisting: CameraMock },
    { provide: CoreClipboard, useExisting: ClipboardMock },
    { provide: CoreDevice, useExisting: DeviceMock },
    { provide: CoreFileOpener, useExisting: FileOpenerMock },
    { provide: CoreFileSystem, useExisting: FileMock },
    { provide: CoreFileTransfer, useExisting: FileTransferMock },
    { provide: CoreFolderFrames, useExisting: FolderFramesMock },
    { provide: CoreIconBadge, useExisting: IconBadgeMock },
    { provide: CoreInAppBrowser, useExisting: InAppBrowserMock },
    { provide: CoreNativeDatabase, useExisting: DatabaseMock },
    { provide: CoreKeyboard, useExisting: KeyboardMock },
    { provide: CoreNativeGeolocation, useExisting: GeolocationMock },
    { provide: CoreNativeLocalNotifications, useExisting: LocalNotificationsMock },
    { provide: CoreMediaCapture, useExisting: MediaCaptureMock },
    { provide: CoreNativeNetwork, useExisting: NetworkMock },
    { provide: CorePermissions, useExisting: PermissionsMock },
    { provide: CorePush, useExisting: PushMock },
    { provide: CoreSecureStore, useExisting: SecureStoreMock },
    { provide: CoreSplashScreen, useExisting: SplashScreenMock },
    { provide: CoreZip, useExisting: ZipMock },
    onAppStart(() => {
        // Evaluating this module only hands the callback to `onAppStart`; neither call happens at
        // import time. The two calls run in this order, and an exception thrown directly by the
        // first would keep the window bar from being coloured. The callback has a block body and
        // returns nothing, so a promise from either call would be dropped: `onAppStart` couldn't
        // wait for it, and `colorWindowBar` starts without waiting for asynchronous work begun by
        // the line before. A step that must finish before the next one needs its promise awaited
        // here.
        CoreEmulatorHelper.prepareForAccounts();
        colorWindowBar();
    }),
]);
