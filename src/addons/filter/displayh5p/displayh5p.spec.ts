import { useApp } from '../../../testing/unit/app';
import { AddonFilterDisplayH5PHandler } from './services/handlers/displayh5p';

describe('Embedded H5P content', () => {
    useApp();

    it.each([
        ['/embed', 'height="300"', '/embed?preventredirect=false', '400px'],
        ['/embed?id=1&x=2#top', 'height="500"', '/embed?id=1&x=2&preventredirect=false#top', ''],
        ['/embed?id=1', 'style="height: 600px"', '/embed?id=1&preventredirect=false', '600px'],
    ])('has room to sign in: %s, %s', (src, height, newSrc, newHeight) => {
        const text = document.createElement('template');
        text.innerHTML = AddonFilterDisplayH5PHandler.filter(
            `<p>Try <iframe class="h5p-player" src="${src.replace('&', '&amp;')}" ${height}></iframe></p>`,
        ) as string;
        const frame = text.content.querySelector('iframe')!;

        expect(frame.getAttribute('src')).toBe(newSrc);
        expect(frame.style.height).toBe(newHeight);
    });
});
