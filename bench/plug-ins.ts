/*
 * Compares a page whose template comes from a plug-in of the site with the same page as a
 * component of the app. One stored answer serves both: the plug-in's page takes its template and
 * its plants from it, the built-in page only the plants. Each side is shown, watched until the
 * last plant is there, and removed. The answer has to be stored before the comparison begins, so
 * that the first round, too, opens a page that is already known.
 */
import { Component, Input, type OnInit } from '@angular/core';
import { LIST_PARTS, BASIC_PARTS } from '@core/components/parts';
import { CoreSitePluginsPluginContentComponent } from '@core/features/siteplugins/components/plugin-content/plugin-content';
import { CoreSitePlugins } from '@core/features/siteplugins/services/siteplugins';
import { signIn } from './kit/account';
import { type Benchmark, compare } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

const COMPONENT = 'local_benchmark';
const METHOD = 'view';
/**
 * Lets the stored answer be found by its key. It is needed because the answer is saved with the
 * component as its only parameter, so a search by parameters could not be relied on.
 */
const OPTIONS = { getCacheUsingCacheKey: true };
/**
 * The names run from "Reed 1" to "Reed 50". No other name contains the last one, so its appearance
 * shows that the list has been drawn to its end.
 */
const PLANTS = Array.from({ length: 50 }, (_, index) => ({ name: `Reed ${index + 1}`, place: 'By the water' }));

/** As the plug-in sends it. */
const TEMPLATE = `
    <ion-list>
        <ion-item *ngFor="let plant of CONTENT_OTHERDATA.plants" button>
            <ion-icon name="fas-leaf" slot="start" aria-hidden="true"></ion-icon>
            <ion-label>
                <p class="item-heading">{{ plant.name }}</p>
                <p>{{ plant.place }}</p>
            </ion-label>
        </ion-item>
    </ion-list>`;

/** The same page as a feature of the app would have it. */
@Component({
    selector: 'bench-plants',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        <ion-list>
            @for (plant of plants; track plant.name) {
                <ion-item button>
                    <ion-icon name="fas-leaf" slot="start" aria-hidden="true" />
                    <ion-label>
                        <p class="item-heading">{{ plant.name }}</p>
                        <p>{{ plant.place }}</p>
                    </ion-label>
                </ion-item>
            }
        </ion-list>
    `,
})
class PlantsComponent implements OnInit {
    /**
     * Set by `show` before the first change detection, so `ngOnInit` can use it.
     */
    @Input() siteId = '';

    /**
     * Empty until the answer has been read, so the page first draws a list without items.
     */
    protected plants: typeof PLANTS = [];

    async ngOnInit(): Promise<void> {
        // The options are copied, so the shared constant keeps its values whatever happens to the
        // object that is passed on.
        const { otherdata } = await CoreSitePlugins.getContent(COMPONENT, METHOD, {}, { ...OPTIONS }, this.siteId);

        // The answer holds a list of names with JSON strings, but is read here as an object by
        // name, with the plants already parsed.
        this.plants = otherdata['plants'] as typeof PLANTS;
    }
}

/** Resolves when the last plant is on the screen. */
async function open(screen: ReturnType<typeof show>): Promise<void> {
    // The screen is shown by the caller within the measured function, so creating the component
    // counts as well as waiting for it.
    while (!screen.element.textContent?.includes(PLANTS.at(-1)!.name)) {
        await nextFrame();
    }
    screen.remove();
}

const benchmarks: Benchmark[] = [
    {
        name: 'A page of a plug-in is opened a second time / the same page built in',
        limit: 2,
        async measure() {
            const site = await signIn();
            const siteId = site.getId();
            const answer = {
                templates: [{ id: 'main', html: TEMPLATE }],
                otherdata: [{ name: 'plants', value: JSON.stringify(PLANTS) }],
            };
            // Built by the service from the same component, method and empty arguments that both
            // pages use, so both of them find this one answer.
            const cacheKey = CoreSitePlugins.getContentCacheKey(COMPONENT, METHOD, {});

            await site.saveToCache('tool_mobile_get_content', { component: COMPONENT }, answer, { cacheKey });

            // The plug-in's page comes first, so a result of 2 means that it takes twice as long
            // as the built-in one.
            return compare(
                () =>
                    open(
                        show(CoreSitePluginsPluginContentComponent, {
                            component: COMPONENT,
                            method: METHOD,
                            preSets: OPTIONS,
                        }),
                    ),
                () => open(show(PlantsComponent, { siteId })),
            );
        },
    },
];

export default benchmarks;
