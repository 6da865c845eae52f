import { makeSingleton } from '@core/singletons/singletons';

/** A picture, film or sound that was just made. */
export interface CapturedMedia {
    name: string;

    /** Path or address of the file on the device. */
    fullPath: string;

    /** MIME type, or an empty text. */
    type: string;
    size?: number;
    lastModifiedDate?: Date;
    getFormatData?(): void;
}

export interface CaptureOptions {
    /** How many the user can make. */
    limit?: number;
}

/** Has the user make pictures, films and sounds. A `CoreCaptureError` with code 3 says that there is none in the end. */
export abstract class CoreMediaCapture {
    /** The type of all films that it records, where there is only one. */
    readonly videoType?: string;

    /** Whether the device can record films now. */
    abstract isAvailable(): Promise<boolean>;

    /** Missing where the app records sounds itself. */
    captureAudio?(options?: CaptureOptions): Promise<CapturedMedia[]>;
    abstract captureImage(options?: CaptureOptions): Promise<CapturedMedia[]>;
    abstract captureVideo(options?: CaptureOptions): Promise<CapturedMedia[]>;
}

export const MediaCapture = makeSingleton(CoreMediaCapture);
