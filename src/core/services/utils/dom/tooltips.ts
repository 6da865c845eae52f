/*
 * Turns elements with Bootstrap's tooltip markup into triggers for a popover. The text and
 * settings are read from the attributes once, when the container is handled; the component is
 * imported on activation and handed to the caller's function, which does the opening.
 */
import { CoreDom } from '@core/singletons/dom';
import { CoreTextUtils } from '../text';
import type { PopoverOptions } from './popovers';

const TRIGGERS = ['hover', 'focus', 'click'];

/** A phone has no pointer to hover with, so tooltips open on a tap. */
export function handleBootstrapTooltips(
    container: HTMLElement,
    openPopover: (options: PopoverOptions) => Promise<unknown>,
): void {
    for (const element of container.querySelectorAll<HTMLElement>('[data-toggle="tooltip"]')) {
        const content = element.getAttribute('title') || element.getAttribute('data-original-title');
        const trigger = element.getAttribute('data-trigger') || 'hover focus';

        // The mark makes a second call on the same container harmless, since no element gets two
        // listeners. A trigger of "manual" contains none of the three names, so that element is
        // left alone.
        if (
            !content ||
            element.getAttribute('data-bstooltip-treated') === 'true' ||
            !TRIGGERS.some(name => trigger.includes(name))
        ) {
            continue;
        }

        element.setAttribute('data-bstooltip-treated', 'true');
        element.setAttribute('data-original-title', content);
        // With a title left in place, the browser would show its own tooltip too.
        element.setAttribute('title', '');

        const isHtml = element.getAttribute('data-html') === 'true';
        const open = async (event: Event): Promise<void> => {
            const { CoreBSTooltipComponent } = await import('@core/components/bs-tooltip/bs-tooltip');

            await openPopover({
                component: CoreBSTooltipComponent,
                componentProps: { content, html: isHtml },
                event,
            });
        };

        if (!element.textContent?.trim() && !element.hasAttribute('aria-label')) {
            // An icon, which had its name from the title.
            element.setAttribute('aria-label', isHtml ? CoreTextUtils.cleanTags(content) : content);
        }

        // These take focus and turn the Enter key into a click by themselves, so a click listener
        // is enough.
        if (element.matches('a[href], button')) {
            element.addEventListener('click', open);
        } else {
            CoreDom.initializeClickableElementA11y(element, open);
        }
    }
}
