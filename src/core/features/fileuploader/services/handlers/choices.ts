/*
 * Offers five ways to hand a file to a form: album, camera, audio recording, video recording and
 * the file dialog. A handler says whether the device can do it, which of the form's MIME types it
 * can supply, and what its entry looks like. The action of that entry goes through run, which
 * loads the upload helper, calls one of its methods and reports the file as treated. The handlers
 * keep no state, so availability and types are worked out anew at each call.
 */
import { Camera } from '@core/native/camera';
import { MediaCapture } from '@core/native/media-capture';
import { CorePlatform } from '@core/services/platform';
import type { UploadHandler, UploadHandlerResult } from '../fileuploader-delegate';

/** Runs a way to get a file. Its code comes when somebody needs it. */
async function run(
    action: (
        helper: typeof import('../fileuploader-helper').CoreFileUploaderHelper,
    ) => Promise<UploadHandlerResult['result']>,
): Promise<UploadHandlerResult> {
    const { CoreFileUploaderHelper } = await import('../fileuploader-helper');

    return { treated: true, result: await action(CoreFileUploaderHelper) };
}

/**
 * The slash belongs to the test: 'image' keeps 'image/png' and drops 'video/mp4', but wouldn't
 * take a type whose group merely begins with the same letters.
 */
const keepGroup =
    (group: string) =>
    (mimetypes: readonly string[]): string[] =>
        mimetypes.filter(type => type.startsWith(`${group}/`));

/**
 * Both the availability and the types of the audio handler depend on this answer, so they must ask
 * the same function. Otherwise the handler could offer types that its recorder doesn't make.
 */
const recordsInApp = (): boolean => CorePlatform.supportsMediaCapture() && CorePlatform.supportsWebAssembly();

/** Doesn't ask the user. */
async function hasMicrophone(): Promise<boolean> {
    return (await navigator.mediaDevices.enumerateDevices()).some(({ kind }) => kind === 'audioinput');
}

const CoreFileUploaderAlbumHandler: UploadHandler = {
    name: 'CoreFileUploaderAlbum',
    priority: 2000,
    // A browser's file dialog shows the pictures too.
    isEnabled: () => CorePlatform.isMobile(),
    getSupportedMimetypes: keepGroup('image'),
    getData: () => ({
        title: 'core.fileuploader.photoalbums',
        class: 'core-fileuploader-album-handler',
        icon: 'fas-images',
        action: (maxSize, upload, _allowOffline, mimetypes) =>
            run(helper => helper.uploadImage(true, maxSize, upload, mimetypes)),
    }),
};

const CoreFileUploaderCameraHandler: UploadHandler = {
    name: 'CoreFileUploaderCamera',
    priority: 1800,
    isEnabled: () => Camera.isAvailable(),
    getSupportedMimetypes: mimetypes => mimetypes.filter(type => type === 'image/jpeg'),
    getData: () => ({
        title: 'core.fileuploader.camera',
        class: 'core-fileuploader-camera-handler',
        icon: 'fas-camera',
        action: (maxSize, upload, _allowOffline, mimetypes) =>
            run(helper => helper.uploadImage(false, maxSize, upload, mimetypes)),
    }),
};

const CoreFileUploaderAudioHandler: UploadHandler = {
    name: 'CoreFileUploaderAudio',
    priority: 1600,
    // Recording in the app needs an actual microphone, so the answer is a promise there. With the
    // native recorder it is a plain boolean.
    isEnabled: () => (recordsInApp() ? hasMicrophone() : !!MediaCapture.captureAudio),
    // From 'audio/mpeg' and 'audio/ogg', recording in the app leaves just the first, and the
    // native recorder leaves both.
    getSupportedMimetypes: mimetypes =>
        recordsInApp() ? mimetypes.filter(type => type === 'audio/mpeg') : keepGroup('audio')(mimetypes),
    getData: () => ({
        title: 'core.fileuploader.audio',
        class: 'core-fileuploader-audio-handler',
        icon: 'fas-microphone',
        action: (maxSize, upload, _allowOffline, mimetypes) =>
            run(helper => helper.uploadAudioOrVideo(true, maxSize, upload, mimetypes)),
    }),
};

const CoreFileUploaderVideoHandler: UploadHandler = {
    name: 'CoreFileUploaderVideo',
    priority: 1400,
    isEnabled: () => MediaCapture.isAvailable(),
    getSupportedMimetypes: mimetypes =>
        MediaCapture.videoType
            ? mimetypes.filter(type => type === MediaCapture.videoType)
            : keepGroup('video')(mimetypes),
    getData: () => ({
        title: 'core.fileuploader.video',
        class: 'core-fileuploader-video-handler',
        icon: 'fas-video',
        action: (maxSize, upload, _allowOffline, mimetypes) =>
            run(helper => helper.uploadAudioOrVideo(false, maxSize, upload, mimetypes)),
    }),
};

const CoreFileUploaderFileHandler: UploadHandler = {
    name: 'CoreFileUploaderFile',
    priority: 1200,
    isEnabled: () => true,
    getSupportedMimetypes: mimetypes => [...mimetypes],
    getData: () => ({
        title: 'core.fileuploader.file',
        class: 'core-fileuploader-file-handler',
        icon: 'fas-folder-open',
        // Unlike the four handlers above, this one passes allowOffline on to the helper.
        action: (maxSize, upload, allowOffline, mimetypes) =>
            run(helper => helper.chooseAndUploadFile(maxSize, upload, allowOffline, mimetypes)),
        ...(!CorePlatform.isMobile() && {
            // On a mobile platform the spread of false adds nothing, so treatFile is missing from
            // the data rather than undefined.
            treatFile: (file, maxSize, upload, allowOffline, mimetypes) =>
                run(helper => helper.uploadChosenFile(file, maxSize, upload, allowOffline, mimetypes)),
        }),
    }),
};

/** The app's own ways to get a file. */
export const UPLOAD_HANDLERS = [
    CoreFileUploaderAlbumHandler,
    CoreFileUploaderCameraHandler,
    CoreFileUploaderAudioHandler,
    CoreFileUploaderVideoHandler,
    CoreFileUploaderFileHandler,
];
