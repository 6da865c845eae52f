/*
 * Puts a page about tides in the main menu and makes links to the matching web page open it too.
 * start registers the link handler, whose action navigates to the content page of view with the
 * day from the link.
 */
import { definePlugin } from '../../kit/plug-ins';

definePlugin({
    component: 'local_tides',
    addon: 'tides',
    texts: { title: 'Tides' },
    handlers: {
        menu: {
            delegate: 'CoreMainMenuDelegate',
            method: 'view',
            init: 'start',
            displaydata: { title: 'title', icon: 'fas-water' },
        },
    },
    methods: {
        // The path is made of the component, the method and the day, so it must change along with
        // either name. A link with day=monday leads to
        // siteplugins/content/local_tides/view/monday, and the same day goes into args, where view
        // reads it.
        start: () => ({
            javascript: `
                const { CoreContentLinksDelegate, CoreContentLinksHandlerBase, CoreNavigator } = this;

                class TidesLink extends CoreContentLinksHandlerBase {
                    name = 'local_tides';
                    pattern = new RegExp('/local/tides/view.php');

                    getActions(siteIds, url, { day }) {
                        const path = 'siteplugins/content/local_tides/view/' + day;
                        const params = { title: 'plugin.tides.title', args: { day } };

                        return [{ action: siteId => CoreNavigator.navigateToSitePath(path, { siteId, params }) }];
                    }
                }

                CoreContentLinksDelegate.registerHandler(new TidesLink());`,
        }),
        // Without a day among the arguments the page falls back to "today".
        view: ({ day = 'today' }) => ({
            templates: '<p class="ion-padding">High water {{ CONTENT_OTHERDATA.day }}: 11:40</p>',
            otherdata: { day },
        }),
    },
});
