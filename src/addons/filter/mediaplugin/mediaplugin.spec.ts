/*
 * Checks the in-app player from the media element down to the decoders. The first test goes
 * through the controllers and the function given to setInAppPlayer, the second calls createPlayer
 * itself, and the third drives video.js with the OgvJS technology alone. The last needs no media:
 * it tries defineLazyProperty on a plain object.
 */
import {
    type InAppPlayer,
    MediaElementController,
    setInAppPlayer,
} from '@core/classes/element-controllers/media-element-controller';
import { CoreDevice } from '@core/native/device';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../testing/unit/account';
import { AddonFilterMediaPluginVideoJS, VIDEO_JS_PLAYER_CREATED } from './services/videojs';
import { defineLazyProperty } from './utils/lazy-property';

describe('The player that comes with the app', () => {
    useAccounts([{ provide: CoreDevice, useValue: { platform: 'ios', version: '17', ready: async () => undefined } }]);

    beforeAll(() => setInAppPlayer(media => AddonFilterMediaPluginVideoJS.createPlayer(media)));
    afterAll(() => setInAppPlayer(undefined));

    // The element has to be in the document, because createPlayer gives nothing for one that isn't
    // connected.
    const show = (html: string) => {
        const text = document.createElement('div');
        text.innerHTML = html;
        document.body.append(text);

        return { text, media: text.querySelector<HTMLMediaElement>('video, audio')! };
    };

    it('plays what iOS can’t, says so, and goes with the text', async () => {
        const created: { element: HTMLMediaElement; player: InAppPlayer }[] = [];
        const listener = CoreEvents.on(VIDEO_JS_PLAYER_CREATED, data => created.push(data));
        const mp4 = show('<video><source src="/a.mp4" type="video/mp4"></video>');
        // No type attribute, and a query and an anchor after the name: the type has to come from
        // getSources, which guesses the extension from the address.
        const webm = show('<video><source src="/a.webm?token=1#t=0.001"></video>');

        const controllers = [mp4, webm].map(({ media }) => new MediaElementController(media, true));
        await vi.waitFor(() => expect(created).toHaveLength(1));

        expect(created[0].element).toBe(webm.media);
        expect(webm.text.querySelector('.video-js .vjs-control-bar')).not.toBeNull();
        expect(mp4.text.querySelector('.video-js')).toBeNull();

        // The controller gets its player a moment later.
        await new Promise(resolve => setTimeout(resolve));
        controllers.forEach(controller => controller.destroy());
        expect(webm.text.querySelector('.video-js')).toBeNull();

        listener.off();
        mp4.text.remove();
        webm.text.remove();
    });

    it('isn’t made for a text that has gone', async () => {
        const { text, media } = show('<audio src="/a.ogg"></audio>');
        // Runs as far as its first await and gives control back, so the text is removed before the
        // check of isConnected.
        const player = AddonFilterMediaPluginVideoJS.createPlayer(media);
        text.remove();

        expect(await player).toBeUndefined();
    });

    it('decodes films by itself', async () => {
        const { initializeVideoJSOgvJS, videojs } = await import('./utils/videojs');
        const base = document.createElement('base');
        // The decoders' base, assets/lib/ogv, is relative. With this it is resolved from the root,
        // not from the address of the test page.
        base.href = '/';
        document.head.append(base);
        initializeVideoJSOgvJS();

        const { text, media } = show('<video class="video-js" muted></video>');
        // Without html5 in the order, a browser that can play WebM by itself doesn't take over.
        const player = videojs(media, {
            techOrder: ['OgvJS'],
            sources: [{ src: '/films/water-rising.webm', type: 'video/webm' }],
        });
        player.ready(() => void player.play());

        await vi.waitFor(() => expect(player.currentTime()).toBeGreaterThan(0.2), 20_000);
        // No video tag is left, so the time above was moved by the decoders' own element.
        expect(text.querySelector('video')).toBeNull();
        expect(player.videoWidth()).toBeGreaterThan(0);
        expect(player.duration()).toBeGreaterThan(1);
        player.pause();
        expect(player.paused()).toBe(true);

        player.dispose();
        base.remove();
        text.remove();
    });

    it('works out once what the decoders can do, unless it is told', () => {
        const compute = vi.fn(() => 'computed');
        const shared = {} as { read?: string; written?: string; fixed?: string };
        defineLazyProperty(shared, 'read', compute);
        defineLazyProperty(shared, 'written', compute);
        defineLazyProperty(shared, 'fixed', compute, false);
        const [first, second] = [Object.create(shared), Object.create(shared)];

        // The first read computes and stores the value on shared, not on the object that was read
        // through, so the second finds it there.
        expect([first.read, second.read]).toEqual(['computed', 'computed']);
        first.written = 'told';
        // The inherited setter writes to shared too, and replaces the getter before it has run.
        expect(second.written).toBe('told');
        // Without a setter, an assignment throws in strict mode, which modules always have.
        expect(() => (first.fixed = 'told')).toThrow();
        expect(compute).toHaveBeenCalledOnce();
    });
});
