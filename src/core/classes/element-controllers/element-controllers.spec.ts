/*
 * Runs the frame and media controllers on real DOM nodes, switching them on and off and then
 * looking at what is in the text or whether it plays. Playback is faked on a video element, so its
 * paused state changes only through the test's own functions.
 */
import { FrameElementController } from './frame-element-controller';
import { MediaElementController } from './media-element-controller';

describe('a frame in a text', () => {
    const parse = (): DocumentFragment => document.createRange().createContextualFragment('<iframe></iframe>');
    const describeNodes = (parent: Node): string => [...parent.childNodes].map(node => node.nodeName).join();

    it('leaves the text while it is off, also before the text is in the page', () => {
        const text = parse();
        const controller = new FrameElementController(text.querySelector('iframe')!, false);
        expect(describeNodes(text)).toBe('#comment');

        controller.enable();
        // The second call must change nothing, since the controller acts only when its state
        // really flips.
        controller.enable();
        expect(describeNodes(text)).toBe('IFRAME');

        controller.disable();
        controller.disable();
        expect(describeNodes(text)).toBe('#comment');
    });

    it('stays away when it never was in a text', () => {
        const frame = document.createElement('iframe');
        // Without a parent, replaceWith does nothing, so neither the placeholder nor the frame
        // gets inserted anywhere.
        new FrameElementController(frame, false).enable();
        expect(frame.parentNode).toBeNull();
    });
});

describe('a film in a text', () => {
    const makeMedia = () => {
        const state = { paused: true };
        const media = Object.defineProperty(document.createElement('video'), 'paused', { get: () => state.paused });
        media.play = () => {
            state.paused = false;
            // Listeners run before dispatchEvent returns, so a switched-off controller has paused
            // the film again by the time the promise rejects.
            media.dispatchEvent(new Event('play'));

            return Promise.reject(new Error('The user must start it'));
        };
        media.pause = () => (state.paused = true);

        return media;
    };

    it('is silent while it is off, and goes on only if it was playing', () => {
        const media = makeMedia();
        const controller = new MediaElementController(media, true);
        media.play().catch(() => undefined);

        controller.disable();
        expect(media.paused).toBe(true);
        media.play().catch(() => undefined);
        expect(media.paused).toBe(true);
        controller.enable();
        expect(media.paused).toBe(false);

        // Paused by hand before disabling, so there is no playing state to remember and enabling
        // must not start it.
        media.pause();
        controller.disable();
        controller.enable();
        expect(media.paused).toBe(true);
    });
});
