import { OGVCompat, OGVLoader, OGVPlayer } from 'ogv';
import videojs from 'video.js';
import type VideoJSTech from 'video.js/dist/types/tech/tech';
import { CorePlatform } from '@core/services/platform';
import { defineLazyProperty } from './lazy-property';

interface TechOptions {
    source?: { src: string };
    autoplay?: boolean;
    muted?: boolean;
}

const TECH_NAME = 'OgvJS';
const ERROR_CHECK_INTERVAL = 500;

const Tech = videojs.getTech('Tech') as unknown as typeof VideoJSTech;

/** Plays Ogg and WebM with decoders that come with the app, where the web view has none. */
export class VideoJSOgvJS extends Tech {
    static readonly Events = [
        'loadstart',
        'suspend',
        'abort',
        'error',
        'emptied',
        'stalled',
        'loadedmetadata',
        'loadeddata',
        'canplay',
        'canplaythrough',
        'playing',
        'waiting',
        'seeking',
        'seeked',
        'ended',
        'durationchange',
        'timeupdate',
        'progress',
        'play',
        'pause',
        'ratechange',
        'resize',
        'volumechange',
    ];

    // Made while the base is still being constructed.
    declare protected element: OGVPlayer;

    constructor(options: TechOptions = {}, ready?: () => void) {
        super(options, ready);

        for (const event of VideoJSOgvJS.Events) {
            // The decoders go on for a moment when the player has gone.
            this.element.addEventListener(event, () => this.isDisposed() || this.trigger(event));
        }
        this.on('loadeddata', () => {
            this.trigger('canplay');
            this.trigger('canplaythrough');
        });

        this.element.muted = !!options.muted;
        if (options.source) {
            this.setSource(options.source);
        }
        if (options.autoplay) {
            this.play();
        }
        this.triggerReady();
    }

    static isSupported(): boolean {
        return OGVCompat.supported('OGVPlayer');
    }

    static override canPlayType(type: string): string {
        return OGVPlayer.prototype.canPlayType(type);
    }

    static override canPlaySource({ type }: { type?: string }): string {
        return type ? VideoJSOgvJS.canPlayType(type) : '';
    }

    /** Phones have buttons for it. */
    static canControlVolume(): boolean {
        return !CorePlatform.isMobile();
    }

    static canMuteVolume(): boolean {
        return true;
    }

    static canControlPlaybackRate(): boolean {
        return true;
    }

    static supportsNativeTextTracks(): boolean {
        return false;
    }

    static supportsFullscreenResize(): boolean {
        return true;
    }

    /** Without them, the library asks for itself how much has come. */
    static supportsProgressEvents(): boolean {
        return false;
    }

    static supportsTimeupdateEvents(): boolean {
        return true;
    }

    override createEl(): HTMLElement {
        const container = document.createElement('div');
        container.className = 'vjs-tech';

        this.element = new OGVPlayer();
        this.element.style.cssText = 'position: absolute; width: 100%; height: 100%';
        container.append(this.element);

        return container;
    }

    override dispose(): void {
        this.element.stop();
        super.dispose();
    }

    setSource({ src }: { src: string }): void {
        this.element.src = src;
        this.load();
    }

    src(src?: string): string {
        if (src !== undefined) {
            this.setSource({ src });
        }

        return this.element.src;
    }

    load(): void {
        // The library takes a source for ready only then, and plays what waits for it.
        this.ready(() => this.setTimeout(() => this.trigger('loadstart'), 1));
        this.element.load();
        this.watchErrors();
    }

    override play(): void {
        void this.element.play();
    }

    pause(): void {
        this.element.pause();
    }

    /** The library lets the player fill the window instead. */
    supportsFullScreen(): boolean {
        return false;
    }

    /** The decoders keep an error to themselves. */
    private watchErrors(): void {
        const interval = this.setInterval(() => {
            if (this.element.error) {
                this.trigger('error');
            }
            if (this.element.error || this.element.ended) {
                this.clearInterval(interval);
            }
        }, ERROR_CHECK_INTERVAL);
    }
}

const READABLE = [
    ...['autoplay', 'buffered', 'controls', 'currentSrc', 'currentTime', 'defaultPlaybackRate', 'duration', 'ended'],
    ...['error', 'loop', 'muted', 'networkState', 'paused', 'playbackRate', 'poster', 'preload', 'readyState'],
    ...['seekable', 'seeking', 'videoHeight', 'videoWidth', 'volume'],
] as (keyof OGVPlayer)[];
const WRITABLE = ['currentTime', 'muted', 'playbackRate', 'preload', 'volume'] as const;

/** What the library asks of a technology by methods is a property of the player. */
const accessors: Record<string, (this: { element: OGVPlayer }, value?: unknown) => unknown> = {};
for (const name of READABLE) {
    accessors[name] = function () {
        return this.element[name];
    };
}
for (const name of WRITABLE) {
    accessors[`set${name[0].toUpperCase()}${name.slice(1)}`] = function (value) {
        Object.assign(this.element, { [name]: value });
    };
}
Object.assign(VideoJSOgvJS.prototype, accessors);

for (const [feature, test] of Object.entries({
    featuresVolumeControl: 'canControlVolume',
    featuresMuteControl: 'canMuteVolume',
    featuresPlaybackRate: 'canControlPlaybackRate',
    featuresNativeTextTracks: 'supportsNativeTextTracks',
    featuresFullscreenResize: 'supportsFullscreenResize',
    featuresProgressEvents: 'supportsProgressEvents',
    featuresTimeupdateEvents: 'supportsTimeupdateEvents',
} as const)) {
    defineLazyProperty(VideoJSOgvJS.prototype, feature, () => VideoJSOgvJS[test]());
}

/** Makes the decoders known to the player, before the first one is made. */
export function initializeVideoJSOgvJS(): void {
    OGVLoader.base = 'assets/lib/ogv';
    videojs.registerTech(TECH_NAME, VideoJSOgvJS);
}
