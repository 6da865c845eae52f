/*
 * Registers one plug-in whose handlers each go wrong in a different way, so that the app can be
 * seen to cope with them. One has a template that can't be parsed, one a script that throws, one
 * switches itself off, and one names a delegate that the types don't know, hence the cast to
 * never.
 */
import { definePlugin } from '../../kit/plug-ins';

/** What goes wrong in plug-ins, and must stay with them. */
definePlugin({
    component: 'local_faulty',
    addon: 'local_faulty',
    texts: { pluginname: 'Broken template', script: 'Broken script', hidden: 'Not for you' },
    handlers: {
        template: { delegate: 'CoreMainMenuDelegate', method: 'template', displaydata: {} },
        script: {
            delegate: 'CoreMainMenuDelegate',
            method: 'script',
            init: 'script',
            displaydata: { title: 'script' },
        },
        hidden: {
            delegate: 'CoreMainMenuDelegate',
            method: 'script',
            init: 'hide',
            displaydata: { title: 'hidden' },
        },
        // Made for a later app.
        later: { delegate: 'CoreTimeTravelDelegate' as never, method: 'script', displaydata: {} },
    },
    methods: {
        // The interpolation is never closed and the paragraph ends with the tag of another
        // element.
        template: () => ({ templates: '<p>{{ it isn’t closed </div>' }),
        // Nothing here defines nobody, so running the script throws a ReferenceError. The script
        // handler names this method both as its init and as its content.
        script: () => ({ templates: '<p class="ion-padding">The rest is here.</p>', javascript: 'nobody.isHome();' }),
        // The value of this expression is the whole result: it tells the app to leave the handler
        // out. Only the hidden handler uses it as init.
        hide: () => ({ javascript: 'this.HANDLER_DISABLED' }),
    },
});
