import { Router } from '@core/singletons/angular';

/** Whether a page is about to open its own first part, such as a tab, in place of its address. Nobody has asked for that. */
export function isOpeningFirstPart(): boolean {
    const navigation = Router.currentNavigation();

    return (
        !!navigation?.extras.replaceUrl && navigation.extractedUrl.toString().startsWith(`${Router.url.split('?')[0]}/`)
    );
}
