import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreDom } from '@core/singletons/dom';
import { CoreIcons } from '@core/singletons/icons';
import { Translate } from '@core/singletons/translate';
import { nextTick } from '@core/utils/timing';

const IMAGE_CLASSES = [
    'ulmo_image_button_right',
    'ulmo_image_button_left',
    'ulmo_image_button_text-top',
    'ulmo_image_button_middle',
    'ulmo_image_button_text-bottom',
];

/** Puts a picture into a frame that follows its place in the text and can hold a button. */
export function adaptImage(image: HTMLElement): void {
    const container = document.createElement('span');
    container.classList.add('core-adapted-img-container');

    const [, width, unit] = /^\s*(\d+(?:\.\d+)?)\s*(%|)/.exec(image.getAttribute('width') ?? '') ?? [];
    if (width) {
        image.style.width = `${width}${unit || 'px'}`;
    }

    container.style.cssFloat = image.style.cssFloat;
    const imageClass = IMAGE_CLASSES.find(name => image.classList.contains(name));
    if (imageClass) {
        container.classList.add(imageClass);
    }

    CoreDomUtils.wrapElement(image, container);
}

/** Offers the full size of pictures that are wider than the text. */
export async function addMagnifyingGlasses(
    element: HTMLElement,
    component?: string,
    componentId?: string | number,
): Promise<void> {
    const images = [...element.querySelectorAll<HTMLImageElement>('.core-adapted-img-container > img')];
    if (!images.length) {
        return;
    }

    const elementWidth = await getElementWidth(element);

    for (const image of images) {
        const addButton = (): void => {
            // A share of the text's width says nothing about the picture's size.
            const width = Number(image.getAttribute('width')) || image.naturalWidth;
            const parent = image.parentElement;
            if (width <= elementWidth || image.closest('a') || parent?.querySelector('.core-image-viewer-icon')) {
                return;
            }

            parent?.append(createButton(image, component, componentId));
        };

        // Its width is known once it has loaded.
        if (image.complete && image.naturalWidth > 0) {
            addButton();
        } else {
            image.addEventListener('load', addButton, { once: true });
        }
    }
}

export async function getElementWidth(element: HTMLElement): Promise<number> {
    await CoreDom.waitToBeInDOM(element);

    let width = element.getBoundingClientRect().width;
    if (!width) {
        // All its children float or stand in lines.
        const { display } = element.style;
        element.style.display = 'inline-block';
        await nextTick();
        width = element.getBoundingClientRect().width;
        element.style.display = display;
    }

    let parent = element.parentElement;
    while (!width && parent) {
        const style = getComputedStyle(parent);
        width =
            parent.getBoundingClientRect().width -
            CoreDomUtils.getComputedStyleMeasure(style, 'paddingLeft') -
            CoreDomUtils.getComputedStyleMeasure(style, 'paddingRight');
        parent = parent.parentElement;
    }

    return width > 0 && width < window.innerWidth ? width : window.innerWidth;
}

function createButton(image: HTMLImageElement, component?: string, componentId?: string | number): HTMLElement {
    const button = document.createElement('button');
    button.type = 'button';
    button.classList.add('core-image-viewer-icon');
    button.setAttribute('aria-label', Translate.instant('core.openfullimage'));

    const icon = document.createElement('ion-icon');
    icon.setAttribute('src', CoreIcons.getFontIconSrc('fas-up-right-and-down-left-from-center')!);
    icon.setAttribute('aria-hidden', 'true');
    button.append(icon);

    button.addEventListener('click', event => {
        event.preventDefault();
        event.stopPropagation();
        void CoreDomUtils.viewImage(
            image.getAttribute('data-original-src') ?? image.getAttribute('src') ?? '',
            image.getAttribute('alt'),
            component,
            componentId,
        );
    });

    return button;
}
