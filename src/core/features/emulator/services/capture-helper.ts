import { Injectable } from '@angular/core';
import { CoreCaptureError } from '@core/classes/errors/captureerror';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import type { CameraOptions } from '@core/native/camera';
import type { CapturedMedia } from '@core/native/media-capture';
import { ModalController } from '@core/singletons/ionic';
import { makeSingleton } from '@core/singletons/singletons';

/** "image" answers a file's address, the others a list of one record. */
export type CaptureType = 'image' | 'captureimage' | 'video';

/** How a capture ends, whatever its kind. */
export const CAPTURE_SUCCESS = 'success';
export const CAPTURE_ERROR = 'error';

const VIDEO_TYPES = ['video/mp4;codecs=avc1.42E01E,mp4a.40.2', 'video/webm;codecs=vp8,opus', 'video/webm', 'video/mp4'];

/** Makes pictures and films with the browser's own means. */
@Injectable({ providedIn: 'root' })
export class CoreEmulatorCaptureHelperProvider {
    /** What the browser records, the format that most devices play first. */
    get videoMimetype(): string | undefined {
        return 'MediaRecorder' in window ? VIDEO_TYPES.find(type => MediaRecorder.isTypeSupported(type)) : undefined;
    }

    /** Whether there is a camera. Doesn't ask the user. */
    async hasCamera(): Promise<boolean> {
        const devices = await navigator.mediaDevices?.enumerateDevices().catch(() => []);

        return !!devices?.some(({ kind }) => kind === 'videoinput');
    }

    captureMedia(type: 'image', options?: CameraOptions): Promise<string>;
    captureMedia(type: 'captureimage' | 'video'): Promise<CapturedMedia[]>;
    async captureMedia(type: CaptureType, options: CameraOptions = {}): Promise<string | CapturedMedia[]> {
        const { CoreEmulatorCaptureMediaComponent } = await import('../components/capture-media/capture-media');
        const mimetype = type === 'video' ? this.videoMimetype : 'image/jpeg';
        const modal = await ModalController.create({
            component: CoreEmulatorCaptureMediaComponent,
            componentProps: {
                type,
                mimetype,
                extension: type === 'video' ? mimetype?.match(/\/(\w+)/)?.[1] : 'jpg',
                quality: options.quality,
                facingMode: options.facingMode,
                returnDataUrl: options.returnDataUrl,
            },
            cssClass: 'core-modal-fullscreen',
            backdropDismiss: false,
        });
        // Taken first: a camera that fails at once closes the modal early.
        const end = modal.onDidDismiss<string | CapturedMedia[] | Error>();
        await modal.present();

        const { data, role } = await end;
        if (role === CAPTURE_SUCCESS) {
            return data as string | CapturedMedia[];
        }

        // The app went to another page, or the user has left with the Escape key.
        throw (
            data ??
            (type === 'image' ? new CoreCanceledError('Camera cancelled') : new CoreCaptureError(3, 'Canceled.'))
        );
    }
}

export const CoreEmulatorCaptureHelper = makeSingleton(CoreEmulatorCaptureHelperProvider);
