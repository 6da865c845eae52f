import { makeSingleton } from '@core/singletons/singletons';

export interface CameraOptions {
    /** "album" lets the user choose among the pictures that the device has. */
    source?: 'camera' | 'album';

    /** Between 0 and 1. */
    quality?: number;

    /** Which camera: the one that sees the user, or the other. */
    facingMode?: 'user' | 'environment';

    /** Gives the picture itself as a data address, and stores none. */
    returnDataUrl?: boolean;
}

/** Takes and chooses pictures. */
export abstract class CoreCamera {
    /** Whether the device has a camera now. */
    abstract isAvailable(): Promise<boolean>;

    /** Resolves with the address of the picture's file. */
    abstract getPicture(options?: CameraOptions): Promise<string>;

    /** Removes what the camera has left on the device. */
    abstract cleanup(): Promise<void>;
}

export const Camera = makeSingleton(CoreCamera);
