/*
 * Checks how colours are read, judged for contrast, mixed with white and taken from the theme. The
 * expected values rest on a working canvas and on computed styles.
 */
import { CoreColors } from './colors';

describe('CoreColors', () => {
    it.each([
        { color: 'rgb(249, 128, 18)', rgba: [249, 128, 18, 1] },
        { color: '#f98012', rgba: [249, 128, 18, 1] },
        { color: 'color(srgb 1 0 0)', rgba: [255, 0, 0, 1] },
        { color: 'rgba(0, 0, 0, 0)', rgba: [0, 0, 0, 0] },
        { color: 'no colour', rgba: [0, 0, 0, 0] },
    ])('reads $color', ({ color, rgba }) => {
        expect(CoreColors.getColorRGBA(color)).toEqual(rgba);
    });

    // The orange is the close case: its red alone adds about 0.20 to the luminance, already above
    // the limit of about 0.18, so black text wins.
    it.each([
        { color: '#000000', white: true },
        { color: '#0f5c8c', white: true },
        { color: '#f98012', white: false },
        { color: '#ffffff', white: false },
    ])('prefers white text on $color: $white', ({ color, white }) => {
        expect(CoreColors.isWhiteContrastingBetter(color)).toBe(white);
    });

    it('makes a colour lighter', () => {
        // Half of the way from 0 to 255 is 127.5, which rounds to 128, or 80 in hexadecimal.
        expect(CoreColors.lighter('#000000', 50)).toBe('#808080');
        expect(CoreColors.lighter('#ff8000', 0)).toBe('#ff8000');
    });

    it('follows the theme of the toolbar', () => {
        document.documentElement.style.setProperty('--ion-toolbar-background', 'rgb(1, 2, 3)');
        expect(CoreColors.getToolbarBackgroundColor()).toBe('#010203');
        document.documentElement.style.removeProperty('--ion-toolbar-background');
    });
});
