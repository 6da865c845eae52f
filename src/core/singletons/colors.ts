/** The theme's names for colours, as Ionic takes them. */
export enum CoreThemeColorNames {
    PRIMARY = 'primary',
    SECONDARY = 'secondary',
    SUCCESS = 'success',
    WARNING = 'warning',
    DANGER = 'danger',
    INFO = 'info',
    DARK = 'dark',
    MEDIUM = 'medium',
    LIGHT = 'light',
    NONE = '',
}

/** Colours with this relative luminance contrast equally well with black and with white. */
const MIDDLE_LUMINANCE = Math.sqrt(1.05 * 0.05) - 0.05;

let canvas: CanvasRenderingContext2D | null | undefined;

/** Reads and reckons with colours, in any form that style sheets know. */
export class CoreColors {
    /** The background of toolbars in the current theme, such as "#ffffff". */
    static getToolbarBackgroundColor(): string {
        const probe = document.createElement('div');
        probe.style.backgroundColor = 'var(--ion-toolbar-background, var(--ion-background-color, #ffffff))';
        document.body.appendChild(probe);
        const color = getComputedStyle(probe).backgroundColor;
        probe.remove();

        return toHex(CoreColors.getColorRGBA(color));
    }

    /** Whether white text is easier to read on this background than black text. */
    static isWhiteContrastingBetter(color: string): boolean {
        const [red, green, blue] = CoreColors.getColorRGBA(color).map(value => {
            const share = value / 255;

            return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
        });

        return 0.2126 * red + 0.7152 * green + 0.0722 * blue < MIDDLE_LUMINANCE;
    }

    /** Red, green and blue from 0 to 255, and opacity from 0 to 1. What is no colour is transparent. */
    static getColorRGBA(color: string): [red: number, green: number, blue: number, alpha: number] {
        canvas ??= document.createElement('canvas').getContext('2d', { willReadFrequently: true });
        if (!canvas) {
            return [0, 0, 0, 0];
        }

        canvas.clearRect(0, 0, 1, 1);
        canvas.fillStyle = 'transparent';
        canvas.fillStyle = color;
        canvas.fillRect(0, 0, 1, 1);
        const [red, green, blue, alpha] = canvas.getImageData(0, 0, 1, 1).data;

        return [red, green, blue, alpha / 255];
    }

    /** Mixes a colour with as many percent of white. */
    static lighter(color: string, percent: number): string {
        const [red, green, blue] = CoreColors.getColorRGBA(color);

        return toHex([red, green, blue].map(value => value + ((255 - value) * percent) / 100));
    }
}

function toHex(color: number[]): string {
    return `#${color
        .slice(0, 3)
        .map(value => Math.round(value).toString(16).padStart(2, '0'))
        .join('')}`;
}
