import {
    type InAppPlayer,
    MediaElementController,
    setInAppPlayer,
} from '@core/classes/element-controllers/media-element-controller';
import { CoreDevice } from '@core/native/device';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../testing/unit/account';
import { AddonFilterMediaPluginVideoJS, VIDEO_JS_PLAYER_CREATED } from './services/videojs';

describe('The player that comes with the app', () => {
    useAccounts([{ provide: CoreDevice, useValue: { platform: 'ios', version: '17', ready: async () => undefined } }]);

    beforeAll(() => setInAppPlayer(media => AddonFilterMediaPluginVideoJS.createPlayer(media)));
    afterAll(() => setInAppPlayer(undefined));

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
        const webm = show('<video><source src="/a.webm?token=1#t=0.001"></video>');

        const controllers = [mp4, webm].map(({ media }) => new MediaElementController(media, true));
        await vi.waitFor(() => expect(created).toHaveLength(1), 10_000);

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
        const player = AddonFilterMediaPluginVideoJS.createPlayer(media);
        text.remove();

        expect(await player).toBeUndefined();
    });
});
