import { Injectable } from '@angular/core';
import { type CapturedMedia, CoreMediaCapture } from '@core/native/media-capture';
import { CoreEmulatorCaptureHelper } from './capture-helper';

/** Makes pictures and films with the camera that the browser has. Sounds are recorded by the app itself. */
@Injectable({ providedIn: 'root' })
export class MediaCaptureMock extends CoreMediaCapture {
    override readonly videoType = CoreEmulatorCaptureHelper.videoMimetype?.split(';')[0];

    async isAvailable(): Promise<boolean> {
        return !!this.videoType && CoreEmulatorCaptureHelper.hasCamera();
    }

    captureImage(): Promise<CapturedMedia[]> {
        return CoreEmulatorCaptureHelper.captureMedia('captureimage');
    }

    captureVideo(): Promise<CapturedMedia[]> {
        return CoreEmulatorCaptureHelper.captureMedia('video');
    }
}
