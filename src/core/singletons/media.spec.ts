/*
 * Checks which sources go to the app's own player and how they are collected from an element. The
 * platform is faked on the service instance that CoreMedia asks.
 */
import { CorePlatform } from '../services/platform';
import { useApp } from '../../testing/unit/app';
import { CoreMedia } from './media';

describe('CoreMedia', () => {
    useApp();
    afterEach(() => vi.restoreAllMocks());

    // A known type outranks the address: "film.ogv" sent as video/mp4 needs no conversion. Without
    // a type the address decides, and with neither the answer is no.
    it.each([
        { source: { src: 'https://a.b/video', type: 'video/webm' }, isIOS: true, converts: true },
        { source: { src: 'https://a.b/video', type: 'video/webm' }, isIOS: false, converts: false },
        { source: { src: 'https://a.b/sound.ogg?forcedownload=1' }, isIOS: true, converts: true },
        { source: { src: 'https://a.b/film.ogv', type: 'video/mp4' }, isIOS: true, converts: false },
        { source: { src: 'https://a.b/sound' }, isIOS: true, converts: false },
    ])('needs its own player for $source on iOS ($isIOS): $converts', ({ source, isIOS, converts }) => {
        vi.spyOn(CorePlatform.instance, 'isIOS').mockReturnValue(isIOS);

        expect(CoreMedia.sourceUsesInAppPlayer(source)).toBe(converts);
    });

    it('lists the sources of an element, its own one last', () => {
        const video = document.createElement('video');
        // The second source has only target-src, so its src reads as empty and the fallback is
        // used.
        video.innerHTML = '<source src="https://a.b/1.mp4" type="video/mp4"><source target-src="https://a.b/2.webm">';
        video.src = 'https://a.b/3.mp4';
        vi.spyOn(CorePlatform.instance, 'isIOS').mockReturnValue(true);

        expect(CoreMedia.getMediaSources(video)).toEqual([
            { src: 'https://a.b/1.mp4', type: 'video/mp4' },
            { src: 'https://a.b/2.webm', type: '' },
            { src: 'https://a.b/3.mp4', type: '' },
        ]);
        // One source is enough, here "2.webm", judged by its address because its type is empty.
        expect(CoreMedia.mediaUsesInAppPlayer(video)).toBe(true);
    });
});
