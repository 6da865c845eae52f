/*
 * Gives each element with a `data-app-url` a click action that opens the address through the site.
 * The address is read when the text is prepared, the other attributes at the click. From there the
 * click passes an optional question and the choice between app and browser, and may end in a
 * refresh once the user comes back.
 */
import type { CoreSite } from '@core/classes/site/site';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { NgZone } from '@core/singletons/angular';
import { CoreDom } from '@core/singletons/dom';
import { CoreEvents } from '@core/singletons/events';
import { CoreSubscriptions } from '@core/singletons/subscriptions';
import { Translate } from '@core/singletons/translate';
import type { RefreshContext } from '@core/utils/refresh-context';

/** Makes the elements work that the site marks with an address to open. */
export function treatAppLinks(container: ParentNode, site?: CoreSite, refreshContext?: RefreshContext): void {
    for (const element of container.querySelectorAll<HTMLElement>('[data-app-url]')) {
        const url = element.getAttribute('data-app-url');
        if (url) {
            CoreDom.initializeClickableElementA11y(element, event =>
                openAppLink(event, element, url, site, refreshContext),
            );
        }
    }
}

async function openAppLink(
    event: Event,
    element: HTMLElement,
    url: string,
    textSite?: CoreSite,
    refreshContext?: RefreshContext,
): Promise<void> {
    event.preventDefault();
    event.stopPropagation();

    // The text's own site goes before the current one. With neither nothing opens, though the
    // click has already been stopped.
    const site = textSite ?? CoreSites.getCurrentSite();
    if (!site) {
        return;
    }

    const confirmation = element.getAttribute('data-app-url-confirm');
    const mustRefresh = element.getAttribute('data-app-url-resume-action') === 'refresh';

    // The slash makes relative addresses count from the site's folder: under a site ending in
    // `/moodle`, `course/view.php` becomes `/moodle/course/view.php`. Without it, `moodle` would
    // be replaced.
    const address = new URL(url, `${site.getURL()}/`).href;

    if (confirmation) {
        try {
            // Whoever wrote the text wrote the question too, and could speak as the app.
            await CoreDomUtils.showConfirm(
                Translate.instant('core.textasks', {
                    question: CoreTextUtils.escapeHTML(Translate.instant(confirmation), false),
                    address: CoreTextUtils.escapeHTML(address),
                }),
            );
        } catch {
            return;
        }
    }

    if (element.getAttribute('data-open-in') === 'app') {
        await site.openInAppWithAutoLogin(address);
        if (mustRefresh && refreshContext) {
            CoreEvents.once(CoreEvents.IAB_EXIT, () => refreshContext.refreshContext());
        }

        return;
    }

    // Whoever confirmed has already seen the address, so the browser's warning is left to links
    // that asked nothing.
    await site.openInBrowserWithAutoLogin(address, undefined, { showBrowserWarning: !confirmation });
    if (mustRefresh && refreshContext) {
        CoreSubscriptions.once(CorePlatform.resume, () => NgZone.run(() => refreshContext.refreshContext()));
    }
}
