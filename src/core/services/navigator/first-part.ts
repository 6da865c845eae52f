import { Router } from '@core/singletons/angular';

/** Whether a page is about to open its own first part, such as a tab, in place of its address. Nobody has asked for that. */
export function isOpeningFirstPart(): boolean {
    const navigation = Router.currentNavigation();

    return (
        !!navigation?.extras.replaceUrl && navigation.extractedUrl.toString().startsWith(`${Router.url.split('?')[0]}/`)
    );
}

/**
 * Whether somebody is on the way from a page to another one, from where it must not call them back by opening its first part.
 *
 * @param partPaths Where the parts are, unless that is below the page's own path.
 */
export function isBeingLeft(path: string, partPaths = [path]): boolean {
    const url = Router.currentNavigation()?.extractedUrl;
    const target = `${decodeURIComponent(String(url ?? '').replace(/[?#].*$/, ''))}/`;

    return !!url && !`${path}/`.startsWith(target) && !partPaths.some(part => target.startsWith(`${part}/`));
}
