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

        if (
            !content ||
            element.getAttribute('data-bstooltip-treated') === 'true' ||
            !TRIGGERS.some(name => trigger.includes(name))
        ) {
            continue;
        }

        element.setAttribute('data-bstooltip-treated', 'true');
        element.setAttribute('data-original-title', content);
        element.setAttribute('title', '');

        element.addEventListener('click', async event => {
            const { CoreBSTooltipComponent } = await import('@core/components/bs-tooltip/bs-tooltip');

            await openPopover({
                component: CoreBSTooltipComponent,
                componentProps: { content, html: element.getAttribute('data-html') === 'true' },
                event,
            });
        });
    }
}
