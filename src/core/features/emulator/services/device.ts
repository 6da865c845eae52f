import { inject, Injectable } from '@angular/core';
import { CoreDevice } from '@core/native/device';
import { CoreEmulatorHelperProvider } from './emulator-helper';

/** The browser, where everything is ready as soon as it is known where the files are. */
@Injectable({ providedIn: 'root' })
export class DeviceMock extends CoreDevice {
    readonly platform = 'browser';
    readonly version = '';
    readonly manufacturer = '';
    readonly model = '';
    readonly uuid = '';

    /** Where the app's files are kept. A change counts until the browser is ready. */
    filesFolder = 'files';

    private readonly helper = inject(CoreEmulatorHelperProvider);
    private preparation?: Promise<void>;

    ready(): Promise<void> {
        this.preparation ??= this.helper.load(this.filesFolder);

        return this.preparation;
    }

    exitApp(): void {
        // A page can't close a window that it didn't open.
    }
}
