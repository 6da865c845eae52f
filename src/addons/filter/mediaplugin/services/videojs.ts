import { Injectable } from '@angular/core';
import type { InAppPlayer } from '@core/classes/element-controllers/media-element-controller';
import { CoreExternalContentDirective } from '@core/directives/external-content';
import { CoreLang } from '@core/services/lang';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { NgZone } from '@core/singletons/angular';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';

/** Somebody may want to add to a player, or to follow it. */
export const VIDEO_JS_PLAYER_CREATED = 'video_js_player_created';

declare module '@core/singletons/events' {
    interface CoreEventsData {
        [VIDEO_JS_PLAYER_CREATED]: { element: HTMLMediaElement; player: InAppPlayer };
    }
}

const ASSETS = 'assets/lib/video.js/dist';

/** Makes players that come with the app, for media that the web view can't play by itself. */
@Injectable({ providedIn: 'root' })
export class AddonFilterMediaPluginVideoJSService {
    private library?: Promise<typeof import('video.js').default>;

    /** Nothing when the element has left the page meanwhile. */
    async createPlayer(element: HTMLMediaElement): Promise<InAppPlayer | undefined> {
        const [videojs, language] = await Promise.all([
            (this.library ??= this.loadLibrary()),
            CoreLang.getCurrentLanguage(),
            // The player reads the addresses once, so they must be the final ones.
            ...[element, ...element.querySelectorAll('source')].map(part =>
                CoreDirectivesRegistry.waitDirectiveReady(part, CoreExternalContentDirective),
            ),
        ]);
        await this.loadTexts(videojs, language);

        if (!element.isConnected) {
            return undefined;
        }

        const isAudio = element.tagName === 'AUDIO';
        element.classList.add('video-js');
        const player: InAppPlayer = NgZone.runOutsideAngular(() =>
            videojs(element, {
                controls: true,
                techOrder: ['html5', 'OgvJS'],
                language,
                fluid: !isAudio,
                audioOnlyMode: isAudio,
                sources: getSources(element),
            }),
        );
        CoreEvents.trigger(VIDEO_JS_PLAYER_CREATED, { element, player });

        return player;
    }

    private async loadLibrary(): Promise<typeof import('video.js').default> {
        const styles = document.createElement('link');
        styles.rel = 'stylesheet';
        styles.href = `${ASSETS}/video-js.min.css`;
        document.head.append(styles);

        const { initializeVideoJSOgvJS, videojs } = await import('../utils/videojs');
        initializeVideoJSOgvJS();

        return videojs;
    }

    /** Texts of the language or its parent; in English when there are none. */
    private async loadTexts(videojs: typeof import('video.js').default, language: string): Promise<void> {
        const [parent, region] = language.split('-');

        for (const name of region ? [`${parent}-${region.toUpperCase()}`, parent] : [parent]) {
            try {
                const response = await fetch(`${ASSETS}/lang/${name}.json`);
                videojs.addLanguage(language, await response.json());

                return;
            } catch {
                // No such file.
            }
        }
    }
}

export const AddonFilterMediaPluginVideoJS = makeSingleton(AddonFilterMediaPluginVideoJSService);

/** With their types, which the player can't tell from addresses with a key or an anchor. */
function getSources(element: HTMLMediaElement): { src: string; type?: string }[] {
    const sources = [...element.querySelectorAll<HTMLSourceElement>('source[src]')].map(({ src, type }) => ({
        src,
        type,
    }));
    if (element.src) {
        sources.unshift({ src: element.src, type: '' });
    }

    return sources.map(({ src, type }) => ({
        src,
        type: type || CoreMimetypeUtils.getMimeType(CoreMimetypeUtils.guessExtensionFromUrl(src)),
    }));
}
