import { darkModeChanges } from '@core/utils/dark-mode';

/** Keeps the bar above an app on a home screen in the colour of the app's own bars. */
export function colorWindowBar(): void {
    // The page begins with the light one.
    darkModeChanges.subscribe(() => {
        const color = getComputedStyle(document.documentElement).getPropertyValue('--core-surface');

        document.querySelector('meta[name="theme-color"]')?.setAttribute('content', color);
    });
}
