/*
 * Records the microphone as MP3 and closes with a file of the sound as its result. Each run is one
 * RecorderMedia in media$, from which the state, the finished recording and the analyser for the
 * histogram are derived; pausing, resuming and stopping only drive its recorder. A run is created,
 * then put into media$, then started. Its stream, audio context and worker are released on stop,
 * on an error, when media$ gets another value and when the component is destroyed.
 */
import { AsyncPipe } from '@angular/common';
import { Component, type OnDestroy } from '@angular/core';
import { Mp3MediaRecorder } from 'mp3-mediarecorder';
import { BehaviorSubject, combineLatest, distinctUntilChanged, map, shareReplay, tap } from 'rxjs';
import { CAPTURE_ERROR_NO_MEDIA_FILES, CoreCaptureError } from '@core/classes/errors/captureerror';
import { CoreError } from '@core/classes/errors/error';
import { CoreModalComponent } from '@core/classes/modal-component';
import { CoreChronoComponent } from '@core/components/chrono/chrono';
import { BASIC_PARTS } from '@core/components/parts';
import type { CapturedMedia } from '@core/native/media-capture';
import { Permissions, PermissionStatus } from '@core/native/permissions';
import { CoreFile, CoreFileProvider } from '@core/services/file';
import { CorePlatform } from '@core/services/platform';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CorePath } from '@core/singletons/path';
import { Translate } from '@core/singletons/translate';
import { initAudioEncoderMessage } from '../../workers/audio-encoder-messages';
import { CoreFileUploaderAudioHistogramComponent } from '../audio-histogram/audio-histogram';
import { type AudioRecorder, type AudioRecording, recorderAudioRecording, recorderStatus } from './recorder-events';

/** One run of the recorder. */
interface RecorderMedia {
    analyser: AnalyserNode;
    recorder: AudioRecorder;

    /** Switches the microphone off, and ends what the run has started. */
    release(): void;
}

type Status = 'empty' | 'recording-ongoing' | 'recording-paused' | 'done';

/** Records a sound as MP3, for people to hear before they use it. */
@Component({
    selector: 'core-fileuploader-audio-recorder',
    imports: [AsyncPipe, BASIC_PARTS, CoreChronoComponent, CoreFileUploaderAudioHistogramComponent],
    templateUrl: './audio-recorder.html',
    styleUrl: './audio-recorder.scss',
})
export class CoreFileUploaderAudioRecorderComponent extends CoreModalComponent<CapturedMedia> implements OnDestroy {
    /**
     * The newest value of recording$, kept for submit and so that its address can be revoked once
     * another value replaces it.
     */
    protected recording?: AudioRecording;

    protected readonly media$ = new BehaviorSubject<RecorderMedia | undefined>(undefined);

    /**
     * Shared, because a second subscription of its own would collect the chunks again, make
     * another object URL and run the tap once more, which revokes the address that the first one
     * gave out.
     */
    protected readonly recording$ = this.media$.pipe(
        recorderAudioRecording(),
        tap(recording => this.setRecording(recording)),
        shareReplay({ bufferSize: 1, refCount: true }),
    );

    protected readonly recordingUrl$ = this.recording$.pipe(map(recording => recording?.url));

    protected readonly histogramAnalyzer$ = this.media$.pipe(
        map(media => (CorePlatform.prefersReducedMotion() ? undefined : media?.analyser)),
    );

    /**
     * An inactive recorder doesn't tell whether there is a sound yet. The recording decides that:
     * without one the status is 'empty', after a finished run it is 'done'.
     */
    protected readonly status$ = combineLatest([this.media$.pipe(recorderStatus()), this.recording$]).pipe(
        map(([status, recording]): Status => {
            if (status !== 'inactive') {
                return status === 'recording' ? 'recording-ongoing' : 'recording-paused';
            }

            return recording ? 'done' : 'empty';
        }),
        distinctUntilChanged(),
        shareReplay({ bufferSize: 1, refCount: true }),
    );

    ngOnDestroy(): void {
        const media = this.media$.value;
        if (media && media.recorder.state !== 'inactive') {
            media.recorder.stop();
        }
        // Does nothing if the stop event has already released the run.
        media?.release();
        // An object URL keeps its blob in memory until it is revoked or the page goes away.
        this.setRecording();
    }

    async startRecording(): Promise<void> {
        try {
            const media = await this.createMedia();

            // The listeners are attached when media$ emits, so this comes before the start.
            // Otherwise the 'start' event could pass unheard.
            this.setMedia(media);
            media.recorder.start();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        }
    }

    pauseRecording(): void {
        this.tellErrors(() => this.media$.value?.recorder.pause());
    }

    resumeRecording(): void {
        this.tellErrors(() => this.media$.value?.recorder.resume());
    }

    stopRecording(): void {
        this.tellErrors(() => this.media$.value?.recorder.stop());
    }

    discardRecording(): void {
        // Emitting no media also makes recording$ emit undefined, which revokes the old address
        // and brings the status back to 'empty'.
        this.setMedia();
    }

    cancel(): void {
        void this.close(new CoreCaptureError(CAPTURE_ERROR_NO_MEDIA_FILES));
    }

    async submit(): Promise<void> {
        // Set by the stop event of a run, so there is nothing to hand over before that.
        if (!this.recording) {
            return;
        }

        try {
            const name = await CoreFile.getUniqueNameInFolder(CoreFileProvider.TMPFOLDER, 'recording.mp3');
            const path = CorePath.concatenatePaths(CoreFileProvider.TMPFOLDER, name);
            const entry = await CoreFile.writeFile(path, this.recording.blob);

            await this.close({ name: entry.name, fullPath: entry.toURL(), type: 'audio/mpeg' });
        } catch (error) {
            // If the file can't be written, the sheet stays open and the recording is kept, so
            // submitting can be tried again.
            void CoreDomUtils.showErrorModal(error);
        }
    }

    /** Asks first where something would be lost. */
    protected async leave(): Promise<void> {
        // The value stays after the recorder has stopped, so the question comes for a finished
        // sound as well as for a running one.
        if (this.media$.value) {
            await this.confirmLoss();
        }

        this.cancel();
    }

    protected async discard(): Promise<void> {
        // The result isn't looked at: only a rejection keeps the recording.
        await this.confirmLoss();
        this.discardRecording();
    }

    protected async createMedia(): Promise<RecorderMedia> {
        await this.prepareMicrophoneAuthorization();

        const stream = await getMicrophone();
        const audioContext = new AudioContext();
        const worker = this.startWorker();
        const analyser = audioContext.createAnalyser();
        // The histogram reads this many samples at a time. At 48000 samples a second they cover
        // about 43 of the 80 ms between two bars.
        analyser.fftSize = 2048;
        // The chain ends at the analyser and leads to no output, so people don't hear themselves
        // while they record.
        audioContext.createMediaStreamSource(stream).connect(analyser);

        const recorder = new Mp3MediaRecorder(stream, { worker, audioContext }) as unknown as AudioRecorder;
        let isReleased = false;
        const release = (): void => {
            // Several paths lead here for the same run, such as the stop event and then setMedia.
            // Closing an audio context twice would give a rejected promise.
            if (!isReleased) {
                isReleased = true;
                stream.getTracks().forEach(track => track.stop());
                void audioContext.close();
                worker.terminate();
            }
        };
        // The sound comes just before.
        recorder.addEventListener('stop', release);
        recorder.addEventListener('error', release);

        return { analyser, recorder, release };
    }

    /** Browsers ask for themselves. */
    protected async prepareMicrophoneAuthorization(): Promise<void> {
        if (!CorePlatform.isMobile()) {
            return;
        }

        const status = await Permissions.requestMicrophone();
        if (status === PermissionStatus.DENIED_ONCE || status === PermissionStatus.DENIED_ALWAYS) {
            throw createRefusal();
        }
        if (status === PermissionStatus.RESTRICTED) {
            throw new CoreError(Translate.instant('core.fileuploader.microphonepermissionrestricted'));
        }
    }

    protected startWorker(): Worker {
        const worker = new Worker(new URL('../../workers/audio-encoder.worker', import.meta.url), { type: 'module' });
        // Made absolute here, since a worker resolves relative addresses against its own script
        // and not against the page.
        const vmsgWasmUrl = new URL('assets/lib/vmsg/vmsg.wasm', document.baseURI).href;
        worker.postMessage(initAudioEncoderMessage({ vmsgWasmUrl }));

        return worker;
    }

    private setMedia(media?: RecorderMedia): void {
        // The old run has to go first: once media$ has the new value, nothing here refers to the
        // old one any more, and its microphone would stay on.
        this.media$.value?.release();
        this.media$.next(media);
    }

    private setRecording(recording?: AudioRecording): void {
        if (this.recording) {
            URL.revokeObjectURL(this.recording.url);
        }
        this.recording = recording;
    }

    private confirmLoss(): Promise<unknown> {
        return CoreDomUtils.showDeleteConfirm('core.fileuploader.confirmdiscardrecording');
    }

    /**
     * Catches only what is thrown during the call itself. Errors that the recorder reports later
     * come as its 'error' event.
     */
    private tellErrors(run: () => void): void {
        try {
            run();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        }
    }
}

async function getMicrophone(): Promise<MediaStream> {
    try {
        return await navigator.mediaDevices.getUserMedia({ audio: true });
    } catch (error) {
        // A refusal gets the same message as on a phone. Other failures, such as a missing
        // microphone, are passed on as they are.
        throw error instanceof DOMException && error.name === 'NotAllowedError' ? createRefusal() : error;
    }
}

function createRefusal(): CoreError {
    return new CoreError(Translate.instant('core.fileuploader.microphonepermissiondenied'));
}
