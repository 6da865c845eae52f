/*
 * Defines an activity plug-in whose pages are built from templates sent to the app. The handler
 * names start as its init method and view as its page. The script of start yields icon and
 * describe, which the templates of the two pages use by name. view sends the list of plants, and a
 * tap on one of them opens about, which gets the plant as an argument and passes it back through
 * otherdata.
 */
import { definePlugin } from '../../kit/plug-ins';
import { findModule } from '../../kit/activities';
import { plantLogs } from '../activities/plantlog';

/** An activity whose content comes to the device, with a page below it. */
definePlugin({
    component: 'mod_plantlog',
    addon: 'mod_plantlog',
    texts: { pluginname: 'Plant log', plants: 'What grows here', about: 'About {{$a}}' },
    handlers: {
        plantlog: {
            delegate: 'CoreCourseModuleDelegate',
            method: 'view',
            init: 'start',
            displaydata: { class: '' },
            offlinefunctions: { view: [], about: [] },
            supportedfeatures: { grade_has_grade: false },
            displaygrades: false,
        },
    },
    methods: {
        // The whole script is one expression that evaluates to an object, so a member renamed here
        // has to be renamed in the templates as well. For the plant Reed, describe fills the
        // placeholder of the text and gives "About Reed".
        start: () => ({
            javascript: `(({ Translate }) => ({
                icon: 'fas-seedling',
                describe: plant => Translate.instant('plugin.mod_plantlog.about', { $a: plant }),
            }))(this)`,
        }),
        view({ cmid }, { site }) {
            // Logs are keyed by the id of the activity, not by the cmid, so the module has to be
            // found first. A cmid without a module makes this line throw.
            const log = site.rows(plantLogs).get(findModule(site, Number(cmid))!.activity.id);

            return {
                templates: `
                    <core-course-module-info [module]="module" [courseId]="courseId" />
                    <div class="core-column">
                        <h2>{{ 'plugin.mod_plantlog.plants' | translate }}</h2>
                        <ion-list class="core-card-list">
                            <ion-item
                                *ngFor="let plant of CONTENT_OTHERDATA.plants"
                                button
                                detail
                                core-site-plugins-new-content
                                method="about"
                                [title]="plant"
                                [args]="{ plant: plant }"
                            >
                                <ion-icon slot="start" [name]="icon" aria-hidden="true" />
                                <ion-label>{{ plant }}</ion-label>
                            </ion-item>
                        </ion-list>
                    </div>`,
                otherdata: { plants: log.plants },
            };
        },
        about: ({ plant = '' }) => ({
            templates: `<p class="ion-padding">{{ describe(CONTENT_OTHERDATA.plant) }}</p>`,
            otherdata: { plant },
        }),
    },
});
