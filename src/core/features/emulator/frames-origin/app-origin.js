// @ts-check

/**
 * The address of the app, which alone may frame this origin and talk to it. The build replaces it with `apporigin` of the
 * configuration. The browser stores this script with the service worker, where no course page can change it.
 */
const APP_ORIGIN = 'http://localhost:8100';
