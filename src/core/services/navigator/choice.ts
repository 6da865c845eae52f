import { CoreNavigator, type RouteOptions } from '../navigator';

/**
 * What the user has chosen on another page of the app before this one opened, such as to begin an attempt. Anybody can write
 * a link to a page, but no link can carry an object. So without a choice, a page asks before it begins or sends anything.
 *
 * Pages receive it as the parameter `choice`.
 */
export function getUserChoice<T extends object>(options?: RouteOptions): T | undefined {
    return CoreNavigator.getRouteObjectParam<T>('choice', options);
}
