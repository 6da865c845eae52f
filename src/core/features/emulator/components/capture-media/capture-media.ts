/*
 * Opens the camera, shows its stream, and turns what it sees into a blob: a picture by way of a
 * canvas, a film by way of a recorder. The blob is previewed, and is either discarded or written
 * to the temporary folder when the user is done. Each way out ends in `dismiss`, which hands a
 * result or an error to the modal around the component, with a role that tells them apart. The
 * flags for capturing and captured also decide what becomes of a film, because the recorder
 * delivers it only after it was told to stop.
 */
import {
    ChangeDetectorRef,
    Component,
    ElementRef,
    inject,
    Input,
    type OnDestroy,
    type OnInit,
    ViewChild,
} from '@angular/core';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CAPTURE_ERROR_NO_MEDIA_FILES, CoreCaptureError } from '@core/classes/errors/captureerror';
import { CoreError } from '@core/classes/errors/error';
import { CoreChronoComponent } from '@core/components/chrono/chrono';
import { PAGE_PARTS } from '@core/components/parts';
import type { FileEntry } from '@core/native/file-system';
import type { CapturedMedia } from '@core/native/media-capture';
import { CoreFile, CoreFileProvider } from '@core/services/file';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CorePath } from '@core/singletons/path';
import { Translate } from '@core/singletons/translate';
import { CAPTURE_ERROR, CAPTURE_SUCCESS, type CaptureType } from '../../services/capture-helper';

/** How long a camera may take to show something, in milliseconds. */
const START_TIMEOUT = 10_000;

/**
 * Code of the capture error when the camera can't be started. Camera mode has errors without a
 * code.
 */
const FAILED = -1;

/** Shows what the camera sees, and takes a picture or a film of it. Closes with the stored file. */
@Component({
    selector: 'core-emulator-capture-media',
    imports: [CoreChronoComponent, PAGE_PARTS],
    templateUrl: './capture-media.html',
    styleUrl: './capture-media.scss',
})
export class CoreEmulatorCaptureMediaComponent implements OnInit, OnDestroy {
    /**
     * Decides the form of the result too: "image" closes with the address of the file,
     * "captureimage" and "video" with a list of one record.
     */
    @Input() type: CaptureType = 'image';

    /** What pictures and films are encoded in. */
    @Input() mimetype?: string;
    /**
     * Without a dot. It ends the name of the stored file, and the type in its record is derived
     * from it.
     */
    @Input() extension?: string;

    /** Of pictures, between 0 and 1. */
    @Input() quality?: number;
    @Input() facingMode?: string;

    /** Gives a picture itself as a data address, and stores none. */
    @Input() returnDataUrl?: boolean;

    @ViewChild('streamVideo') streamVideo?: ElementRef<HTMLVideoElement>;
    @ViewChild('previewVideo') previewVideo?: ElementRef<HTMLVideoElement>;
    @ViewChild('imgCanvas') imgCanvas?: ElementRef<HTMLCanvasElement>;
    @ViewChild('previewImage') previewImage?: ElementRef<HTMLImageElement>;

    title = '';
    isImage = false;
    isVideo = false;
    isCaptureImage = false;
    /**
     * True once the stream has its metadata, and false again while `discard` opens a new stream.
     */
    readyToCapture = false;
    isCapturing = false;
    /**
     * For a film this is true a moment before `mediaBlob` is there.
     */
    hasCaptured = false;
    resetChrono = false;

    protected mediaBlob?: Blob;
    protected localMediaStream?: MediaStream;
    protected mediaRecorder?: MediaRecorder;
    /**
     * Set for films only, as a picture has nothing to pause.
     */
    protected previewMedia?: HTMLMediaElement;

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly changeDetector = inject(ChangeDetectorRef);
    /**
     * The user can close the window while the browser still asks for permission. `start` looks
     * here before it uses the stream.
     */
    private isDestroyed = false;
    private previewUrl = '';

    ngOnInit(): void {
        this.facingMode ??= 'environment';
        // Only a missing value is replaced: a quality of 0 stays 0.
        this.quality ??= 0.92;
        this.isCaptureImage = this.type === 'captureimage';
        this.isVideo = this.type === 'video';
        this.isImage = !this.isVideo;
        this.title = this.isVideo ? 'core.capturevideo' : 'core.captureimage';

        // The view's elements aren't there yet at this point. `start` reads them only after it has
        // waited for the camera.
        void this.start();
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.stopStream();
        this.streamVideo?.nativeElement.pause();
        this.previewMedia?.pause();
        this.mediaBlob = undefined;
        URL.revokeObjectURL(this.previewUrl);
    }

    /** Takes the picture, or begins and ends a film. */
    async actionClicked(): Promise<void> {
        if (this.isCapturing) {
            this.stopCapturing();
        } else if (this.isVideo) {
            // Without a time slice the recorder keeps its data until it ends, so there is nothing
            // to preview before.
            this.mediaRecorder?.start();
            this.isCapturing = true;
            this.resetChrono = false;
        } else {
            await this.takePicture();
        }
    }

    /**
     * Goes back to the live picture. A film that is still on its way is dropped by the recorder's
     * stop listener, since `hasCaptured` is false by then.
     */
    discard(): void {
        this.previewMedia?.pause();
        void this.streamVideo?.nativeElement.play();
        this.hasCaptured = false;
        this.isCapturing = false;
        this.resetChrono = true;
        this.mediaBlob = undefined;
        // A stream is inactive when all its tracks have ended, for instance because the device was
        // taken away. Then it can't be played again, and a new one is needed, for films with a new
        // recorder.
        if (!this.localMediaStream?.active) {
            this.readyToCapture = false;
            void this.start();
        }
    }

    async cancel(): Promise<void> {
        if (this.hasCaptured || this.isCapturing) {
            await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
        }

        await this.dismissWithCanceledError('Canceled.', 'Camera cancelled');
    }

    /**
     * When storing fails, the window stays open and keeps the blob, so the user can try again.
     */
    async done(): Promise<void> {
        if (this.returnDataUrl) {
            // The canvas still holds the picture that `takePicture` has drawn, so the blob isn't
            // needed here.
            await this.dismissWithData(this.imgCanvas?.nativeElement.toDataURL(this.mimetype, this.quality) ?? '');

            return;
        }
        if (!this.mediaBlob) {
            // A film comes a moment after its end.
            await new Promise(resolve => this.mediaRecorder?.addEventListener('stop', resolve, { once: true }));
        }
        // The listener of `prepareRecorder` was added first and has run by now. If there is still
        // no blob, the film was discarded during the wait.
        if (!this.mediaBlob) {
            return;
        }

        const loading = await CoreDomUtils.showModalLoading();

        try {
            const name = `${this.isVideo ? 'video' : 'image'}_${CoreTimeUtils.readableTimestamp()}.${this.extension}`;
            const entry = await CoreFile.writeFile(
                CorePath.concatenatePaths(CoreFileProvider.TMPFOLDER, `media/${name}`),
                this.mediaBlob,
            );

            await this.dismissWithData(this.isCameraMode() ? entry.toURL() : [await this.makeRecord(entry)]);
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        } finally {
            void loading.dismiss();
        }
    }

    private isCameraMode(): boolean {
        return this.isImage && !this.isCaptureImage;
    }

    /**
     * Any failure on the way, from a refusal to a recorder that doesn't know the format, closes
     * the window with an error.
     */
    private async start(): Promise<void> {
        try {
            const stream = await this.openCamera();
            // Has to be stored before the check below, because `stopStream` finds the tracks
            // through this field. Otherwise the camera would stay on after the window is gone.
            this.localMediaStream = stream;
            if (this.isDestroyed) {
                this.stopStream();

                return;
            }
            if (this.isVideo) {
                // Comes before the stream is shown, so the recorder exists when `readyToCapture`
                // becomes true.
                this.prepareRecorder(stream);
            }

            await this.showStream(stream);
        } catch (error) {
            await this.dismissWithError(FAILED, getText(error));
        }
    }

    /** A film without a microphone is silent, but better than none. */
    private async openCamera(): Promise<MediaStream> {
        // A bare value is a wish and no condition: a device with only a front camera still opens
        // that one.
        const video = { facingMode: this.facingMode };
        if (this.isVideo) {
            try {
                // The await keeps a refusal inside this try. A bare return would pass it to the
                // caller, and the silent film would never be tried.
                return await navigator.mediaDevices.getUserMedia({ video, audio: true });
            } catch {
                // There is none, or the user keeps it to himself.
            }
        }

        return navigator.mediaDevices.getUserMedia({ video });
    }

    /** Resolves when the camera shows something. */
    private showStream(stream: MediaStream): Promise<void> {
        const video = this.streamVideo?.nativeElement;
        if (!video) {
            throw new CoreError('Video element not found.');
        }

        return new Promise((resolve, reject) => {
            const onReady = (): void => {
                clearTimeout(watchdog);
                this.readyToCapture = true;
                this.changeDetector.detectChanges();
                resolve();
            };
            // Whichever comes first, the metadata or the timeout, switches the other off. A late
            // event therefore can't make a failed window look ready.
            const watchdog = setTimeout(() => {
                video.removeEventListener('loadedmetadata', onReady);
                reject(new CoreError('Cannot connect to webcam.'));
            }, START_TIMEOUT);

            video.addEventListener('loadedmetadata', onReady, { once: true });
            // The attribute alone doesn't silence an element that a script has made.
            video.muted = true;
            video.srcObject = stream;
        });
    }

    private prepareRecorder(stream: MediaStream): void {
        // Belongs to one recorder, which can make several films in turn. It is emptied after each
        // stop, so that no film begins with the rest of the one before.
        let chunks: Blob[] = [];

        this.previewMedia = this.previewVideo?.nativeElement;
        const recorder = (this.mediaRecorder = new MediaRecorder(stream, { mimeType: this.mimetype }));
        recorder.addEventListener('dataavailable', ({ data }) => {
            if (data.size > 0) {
                chunks.push(data);
            }
        });
        recorder.addEventListener('stop', () => {
            // After `stopCapturing` the flag is already false, so true means that nobody asked for
            // the end. The state rules out another case: if a film was discarded and the next one
            // has begun before this event, the recorder is "recording" again, and the new film
            // must go on.
            if (this.isCapturing && recorder.state === 'inactive') {
                // The camera has gone, perhaps to a call. What it has seen until then is there.
                this.isCapturing = false;
                this.hasCaptured = true;
            }
            // Discarded while it was on its way.
            if (this.hasCaptured) {
                this.mediaBlob = new Blob(chunks);
                this.showPreview(this.previewMedia);
            }
            chunks = [];
        });
    }

    private async takePicture(): Promise<void> {
        const canvas = this.imgCanvas?.nativeElement;
        const video = this.streamVideo?.nativeElement;
        if (!canvas || !video) {
            return;
        }

        const loading = await CoreDomUtils.showModalLoading();
        // Takes the size of the camera's picture and not that on the screen: a stream of 1280 ×
        // 720 gives 1280 × 720, however small it is shown.
        canvas.width = video.videoWidth;
        canvas.height = video.videoHeight;
        canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height);

        const picture = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, this.mimetype, this.quality));
        void loading.dismiss();

        // The browser gives null when it can't encode the canvas, for instance one without any
        // size. The live picture then simply stays.
        if (picture) {
            this.mediaBlob = picture;
            this.hasCaptured = true;
            this.showPreview(this.previewImage?.nativeElement);
        }
    }

    private stopCapturing(): void {
        // Both flags have to change before the recorder stops: its listener reads them to tell a
        // wanted end from a lost camera and from a discarded film.
        this.isCapturing = false;
        this.hasCaptured = true;
        this.streamVideo?.nativeElement.pause();
        this.mediaRecorder?.stop();
    }

    private showPreview(element?: HTMLImageElement | HTMLMediaElement): void {
        // An object address holds its blob in memory until it is revoked, so there is at most one
        // at a time.
        URL.revokeObjectURL(this.previewUrl);
        if (element && this.mediaBlob) {
            element.src = this.previewUrl = URL.createObjectURL(this.mediaBlob);
        }
    }

    private async makeRecord(entry: FileEntry): Promise<CapturedMedia> {
        const { modificationTime, size } = await CoreFile.getMetadata(entry);

        return {
            name: entry.name,
            fullPath: entry.toInternalURL?.() ?? entry.toURL(),
            type: CoreMimetypeUtils.getMimeType(this.extension) ?? '',
            lastModifiedDate: modificationTime,
            size,
            getFormatData: () => undefined,
        };
    }

    private stopStream(): void {
        // Stopping the tracks is what turns the camera and the microphone off. Pausing the video
        // element would leave them on.
        this.localMediaStream?.getTracks().forEach(track => track.stop());
    }

    private dismissWithData(data: string | CapturedMedia[]): Promise<void> {
        return this.dismiss(data, CAPTURE_SUCCESS);
    }

    private dismissWithCanceledError(message: string, cameraMessage: string): Promise<void> {
        // Callers in camera mode get a plain cancellation, the others a capture error with the
        // code for no files.
        const error = this.isCameraMode()
            ? new CoreCanceledError(cameraMessage)
            : new CoreCaptureError(CAPTURE_ERROR_NO_MEDIA_FILES, message);

        return this.dismiss(error, CAPTURE_ERROR);
    }

    private dismissWithError(code: number, message: string, cameraMessage?: string): Promise<void> {
        const error = this.isCameraMode()
            ? new CoreError(cameraMessage ?? message)
            : new CoreCaptureError(code, message);

        return this.dismiss(error, CAPTURE_ERROR);
    }

    private async dismiss(data: unknown, role: string): Promise<void> {
        await this.element.closest('ion-modal')?.dismiss(data, role);
    }
}

/** Browsers have words of their own for a refusal, in English, and none that help. */
function getText(error: unknown): string {
    // Other errors speak for themselves. What has no message, such as a thrown string, is shown as
    // text.
    return error instanceof DOMException && error.name === 'NotAllowedError'
        ? Translate.instant('core.fileuploader.camerapermissiondenied')
        : (error as Error).message || String(error);
}
