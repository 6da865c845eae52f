const NO_COLOR = /^(|none|transparent|inherit|initial|unset|revert|currentcolor|rgba\(.*, 0\))$/i;
const PAPER = /^(white|#fff|#ffffff|rgba?\(25\d, 25\d, 25\d(, .*)?\))$/i;

/**
 * Marks the colours that authors chose on a white page, or pasted with it, for the dark scheme: there the styles lighten
 * dark words, leave out white paper, and put a text on any other ground as its author saw it.
 */
export function markColors(container: ParentNode): void {
    for (const element of container.querySelectorAll<HTMLElement>('[style], [color], [bgcolor]')) {
        const color = element.style.color || element.getAttribute('color') || '';
        if (!NO_COLOR.test(color)) {
            element.style.setProperty('--core-author-color', color);
        }

        const { backgroundColor, backgroundImage } = element.style;
        const ground = backgroundColor || element.getAttribute('bgcolor') || '';
        const hasImage = !NO_COLOR.test(backgroundImage);
        if (PAPER.test(ground) && !hasImage) {
            element.classList.add('core-author-paper');
        } else if (!NO_COLOR.test(ground) || hasImage) {
            element.classList.add('core-author-ground');
        }
    }
}
