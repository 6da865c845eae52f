import { Injectable } from '@angular/core';
import { type CameraOptions, CoreCamera } from '@core/native/camera';
import { CoreEmulatorCaptureHelper } from './capture-helper';

/** Takes pictures with the camera that the browser has. */
@Injectable({ providedIn: 'root' })
export class CameraMock extends CoreCamera {
    isAvailable(): Promise<boolean> {
        return CoreEmulatorCaptureHelper.hasCamera();
    }

    getPicture(options?: CameraOptions): Promise<string> {
        return CoreEmulatorCaptureHelper.captureMedia('image', options);
    }

    async cleanup(): Promise<void> {
        // The app empties its temporary folder itself.
    }
}
