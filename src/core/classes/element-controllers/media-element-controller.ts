import { CoreMedia } from '@core/singletons/media';
import { ElementController } from './element-controller';

/** What the app asks of the player that it makes for media the web view can't play. */
export interface InAppPlayer {
    pause(): void;
    play(): unknown;
    paused(): boolean;
    dispose(): void;
}

/** Makes that player. The add-on that brings it says so when it loads, since most devices never need one. */
let createPlayer: ((media: HTMLMediaElement) => Promise<InAppPlayer | undefined>) | undefined;

export function setInAppPlayer(create: typeof createPlayer): void {
    createPlayer = create;
}

/** Keeps a sound or a film silent while it is off. */
export class MediaElementController extends ElementController {
    private player?: InAppPlayer;
    private wasPlaying = false;
    private readonly silence = () => this.media.pause();

    constructor(
        private readonly media: HTMLMediaElement,
        enabled: boolean,
    ) {
        super(enabled);

        if (!enabled) {
            this.wasPlaying = media.autoplay;
            this.onDisabled();
        }
        if (CoreMedia.mediaUsesInAppPlayer(media)) {
            void this.startPlayer();
        }
    }

    protected override onEnabled(): void {
        this.media.removeEventListener('play', this.silence);
        if (this.wasPlaying) {
            this.wasPlaying = false;
            // The browser may want the user to start it.
            Promise.resolve((this.player ?? this.media).play()).catch(() => undefined);
        }
    }

    protected override onDisabled(): void {
        this.wasPlaying ||= this.player ? !this.player.paused() : !this.media.paused;
        this.media.addEventListener('play', this.silence);
        (this.player ?? this.media).pause();
    }

    protected override onDestroy(): void {
        this.media.removeEventListener('play', this.silence);
        this.player?.dispose();
    }

    private async startPlayer(): Promise<void> {
        const player = await createPlayer?.(this.media);

        if (this.destroyed) {
            player?.dispose();

            return;
        }

        this.player = player;
        if (!this.enabled) {
            player?.pause();
        }
    }
}
