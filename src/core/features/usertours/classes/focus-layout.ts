import { renderInlineStyles } from '@core/utils/inline-styles';
import { measure } from './measure';

const CORNERS = ['top-left', 'top-right', 'bottom-left', 'bottom-right'].map(corner => `border-${corner}-radius`);

/** The shape of the bright area over an element. */
export class CoreUserToursFocusLayout {
    readonly inlineStyles: string;

    constructor(element: HTMLElement) {
        const { top, left, width, height } = measure(element);
        const style = getComputedStyle(element);
        const radiuses = CORNERS.map(property => [property, style.getPropertyValue(property)]);

        this.inlineStyles = renderInlineStyles({ top, left, width, height, ...Object.fromEntries(radiuses) });
    }
}
