/** Handlers in texts of the site call this function in place of `window.open`, which would leave the app. */
export default function installOpenWindowSafely(): void {
    Object.assign(window, {
        openWindowSafely(url: string | URL = '', name = ''): null {
            void import('@core/services/utils/iframe/windows').then(({ openWindowOfText }) =>
                openWindowOfText(String(url), name),
            );

            return null;
        },
    });
}
