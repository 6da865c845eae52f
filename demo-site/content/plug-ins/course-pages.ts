/*
 * Registers three plug-ins that add to pages around courses: a dashboard block, a course format,
 * and a set of tabs, menu entries and pages. In each, a handler names the place in the app through
 * its delegate, and its method or init names a function under methods that returns the template or
 * other data. These names are plain strings, so a renamed method must be renamed in its handlers
 * too. Titles and translated texts refer to keys of texts in the same way.
 */
import { definePlugin } from '../../kit/plug-ins';
import { COURSES } from '../courses';

/** On the dashboard. */
definePlugin({
    component: 'block_tide',
    addon: 'block_tide',
    texts: { pluginname: 'Tide', ask: 'Ask again' },
    handlers: {
        tide: {
            delegate: 'CoreBlockDelegate',
            method: 'view',
            styles: { url: 'local/app/styles.php?plugin=block_tide', version: 3 },
        },
    },
    css: '.block_tide h2 { border-bottom: 4px double teal; }',
    methods: {
        // The template reads what otherdata holds as CONTENT_OTHERDATA, so the key time has to be
        // the same in both. The heading's text key is built from the plug-in's name and the key in
        // texts.
        view: () => ({
            templates: `
                <ion-card>
                    <ion-card-content>
                        <h2>{{ 'plugin.block_tide.pluginname' | translate }}</h2>
                        <p>High water at {{ CONTENT_OTHERDATA.time }}</p>
                    </ion-card-content>
                </ion-card>`,
            otherdata: { time: '11:40' },
        }),
    },
});

/** How a course can look. */
definePlugin({
    component: 'format_shelf',
    addon: 'format_shelf',
    texts: { pluginname: 'Shelf' },
    handlers: { shelf: { delegate: 'CoreCourseFormatDelegate', method: 'view', canviewallsections: false } },
    methods: {
        // Sends no data of its own: sections has to come from the page that shows the format. The
        // outer loop makes one board for each section and the inner one its modules, handing the
        // board on as the section of each module.
        view: () => ({
            templates: `
                <div class="core-column">
                    <h2>A shelf with {{ sections.length }} boards</h2>
                    <section *ngFor="let board of sections">
                        <core-course-module
                            *ngFor="let module of board.modules"
                            [module]="module"
                            [section]="board"
                        ></core-course-module>
                    </section>
                </div>`,
        }),
    },
});

/** A tab that only one course has, and entries in the menu of courses and on profiles. */
definePlugin({
    component: 'local_boots',
    addon: 'local_boots',
    texts: { pluginname: 'Boots', size: 'Boot size' },
    handlers: {
        tab: {
            delegate: 'CoreCourseOptionsDelegate',
            method: 'view',
            init: 'start',
            displaydata: { title: 'pluginname', icon: 'fas-shoe-prints' },
            priority: 900,
        },
        menu: {
            delegate: 'CoreCourseOptionsDelegate',
            method: 'size',
            ismenuhandler: true,
            displaydata: { title: 'size', icon: 'fas-shoe-prints' },
        },
        profile: {
            delegate: 'CoreUserDelegate',
            method: 'size',
            displaydata: { title: 'size', icon: 'fas-shoe-prints' },
        },
        settings: {
            delegate: 'CoreSettingsDelegate',
            method: 'size',
            displaydata: { title: 'size', icon: 'fas-shoe-prints' },
        },
        home: { delegate: 'CoreMainMenuHomeDelegate', method: 'size', displaydata: { title: 'size' } },
    },
    methods: {
        // Runs as the init of the tab handler alone and limits that tab to the wetlands course.
        // The menu entry names no init, so this restriction isn't tied to it.
        start: () => ({ restrict: { courses: [COURSES.wetlands] } }),
        view: () => ({ templates: '<p class="ion-padding">Boots are by the door.</p>' }),
        // Shared by the menu, profile, settings and home handlers, so a change of this text shows
        // in all four places.
        size: () => ({ templates: '<p class="ion-padding">Everybody gets a pair that fits.</p>' }),
    },
});
