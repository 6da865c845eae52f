/** The `sandbox` of every frame that shows a page from the network. The page may do anything but navigate the app's window. */
export const FRAME_RIGHTS = [
    ...['scripts', 'same-origin', 'forms', 'modals', 'downloads', 'presentation', 'orientation-lock', 'pointer-lock'],
    ...['popups', 'popups-to-escape-sandbox'],
]
    .map(right => `allow-${right}`)
    .join(' ');
