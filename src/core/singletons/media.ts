/* eslint-disable project/layers -- They answer at once, so what they need can't be loaded later. */
import { CorePlatform } from '../services/platform';
import { CoreMimetypeUtils } from '../services/utils/mimetype';

/** What an audio or video element plays. */
export interface CoreMediaSource {
    src: string;
    /** MIME type, as far as it is known. */
    type?: string;
}

/** Kinds of media that the player of iOS doesn't know. */
const EXTENSIONS_TO_CONVERT = ['ogv', 'webm', 'oga', 'ogg'];

/** Tells which media need the player that comes with the app. */
export class CoreMedia {
    /** The element's sources, its own address last. */
    static getMediaSources(mediaElement: HTMLMediaElement): CoreMediaSource[] {
        const sources = [...mediaElement.querySelectorAll('source')].map(source => ({
            src: source.src || source.getAttribute('target-src') || '',
            type: source.type,
        }));

        return mediaElement.src ? [...sources, { src: mediaElement.src, type: '' }] : sources;
    }

    static sourceNeedsConversion(source: CoreMediaSource): boolean {
        if (!CorePlatform.isIOS()) {
            return false;
        }

        const extension =
            (source.type && CoreMimetypeUtils.getExtension(source.type)) ||
            CoreMimetypeUtils.guessExtensionFromUrl(source.src);

        return !!extension && EXTENSIONS_TO_CONVERT.includes(extension);
    }

    static sourceUsesInAppPlayer(source: CoreMediaSource): boolean {
        return CoreMedia.sourceNeedsConversion(source);
    }

    static mediaUsesInAppPlayer(mediaElement: HTMLMediaElement): boolean {
        return CoreMedia.getMediaSources(mediaElement).some(source => CoreMedia.sourceUsesInAppPlayer(source));
    }
}
