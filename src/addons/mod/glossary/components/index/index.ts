/*
 * Shows the list of a glossary and keeps it in step with changes to entries and ratings. The
 * entries belong to a source that other pages share; the manager made in prepare loads and selects
 * them, and updates of the source come back through showItems, which cuts them into stretches.
 * Loading goes through fetchContent: it settles the order, has the list read, and returns a
 * function that puts the rest on the screen. Choosing an order or searching therefore just sets a
 * value and loads again.
 */
import { type AfterViewInit, Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { readList, type ShowContent } from '@core/classes/loader/loader';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@core/components/load-error/load-failure';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import {
    CoreCourseModuleMainActivityComponent,
    type WorkOfScreen,
} from '@core/features/course/classes/main-activity-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import {
    AddonModGlossaryEntriesManager,
    AddonModGlossaryEntriesSource,
    type GlossaryFetchMode,
    type GlossaryListItem,
    isOfflineEntry,
} from '../../classes/entries-source';
import { PATH_IN_COURSE } from '../../component';
import { AddonModGlossaryEntriesComponent, type ListedEntry } from '../entries/entries';
import {
    GLOSSARY_ENTRY_ADDED,
    GLOSSARY_ENTRY_DELETED,
    GLOSSARY_ENTRY_UPDATED,
    type GlossaryEntryChange,
} from '../../services/events';
import { AddonModGlossary } from '../../services/glossary';
import { AddonModGlossarySync, type GlossarySyncResult } from '../../services/glossary-sync';
import type { GlossaryRecord } from '../../services/types';

/** How many entries are drawn together. */
const STRETCH = 25;

/** A glossary, to look things up and to leaf through; on tablets with an entry beside the list. */
@Component({
    selector: 'addon-mod-glossary-index',
    imports: [
        AddonModGlossaryEntriesComponent,
        CoreComboboxComponent,
        CoreCourseModuleInfoComponent,
        CoreEmptyBoxComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadFailureComponent,
        CoreLoadingComponent,
        CoreSearchBoxComponent,
        CoreSplitViewComponent,
        FORM_PARTS,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModGlossaryIndexComponent
    extends CoreCourseModuleMainActivityComponent<GlossarySyncResult>
    implements AfterViewInit, OnDestroy, OnInit
{
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    protected override readonly service = AddonModGlossary;
    /**
     * logActivity checks completion itself, once its own request is through.
     */
    protected override checkCompletionAfterLog = false;
    protected override fetchContentDefaultError = 'addon.mod_glossary.errorloadingglossary';

    glossary?: GlossaryRecord;
    canAdd = false;
    loadMoreError = false;
    entries?: AddonModGlossaryEntriesManager;
    /**
     * A stretch that hasn't changed stays the same array, which spares its component a new check.
     */
    protected stretches: ListedEntry[][] = [];
    /**
     * An arrow function, so that it keeps its this when it is handed to the stretches, and one
     * function for good, so that their input doesn't change.
     */
    protected readonly open = async (item: GlossaryListItem): Promise<void> => this.entries?.select(item);

    private readonly route = inject(ActivatedRoute);
    private observers: ListenerHandle[] = [];
    /**
     * The order of the list on the screen. It differs from the source's while another is being
     * loaded, and is what a failed load goes back to.
     */
    private shownMode?: GlossaryFetchMode;
    private sourceUnsubscribe?: () => void;

    protected get source(): AddonModGlossaryEntriesSource | undefined {
        return this.entries?.getSource();
    }

    protected override prepare(): void {
        super.prepare();

        // The source may have been in use before this screen, so it can come with an order and
        // entries of its own.
        const source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonModGlossaryEntriesSource, [
            this.courseId,
            this.module.id,
            this.courseContentsPage ? PATH_IN_COURSE : '',
        ]);
        // Events come for all glossaries of the site. Until the first load has been shown there is
        // no id to compare, and they pass without effect.
        const follow = ({ glossaryId }: GlossaryEntryChange): void => {
            if (glossaryId === this.glossary?.id) {
                void this.refreshContent(false);
            }
        };

        // A search belongs to the visit in which it was made.
        source.query = '';
        // The source keeps the order from one visit to the next, and the loader starts from it.
        this.loader.choice.order = source.fetchMode.key;
        this.entries = new AddonModGlossaryEntriesManager(source, this.route);
        // showItems gets at the source through entries, so entries has to be set before this.
        this.sourceUnsubscribe = source.addListener({ onItemsUpdated: items => this.showItems(items) });
        this.observers = [
            CoreEvents.on(GLOSSARY_ENTRY_ADDED, follow, this.siteId),
            CoreEvents.on(
                GLOSSARY_ENTRY_DELETED,
                entry => {
                    // The page of an entry closes together with it, and the list opens another.
                    source.remove(entry);
                    // The entry is off the list at once, without waiting for this refresh.
                    follow(entry);
                },
                this.siteId,
            ),
            CoreEvents.on(GLOSSARY_ENTRY_UPDATED, follow, this.siteId),
            CoreEvents.on('core_rating_saved', data => void this.followRating(data), this.siteId),
            CoreEvents.on('core_rating_synced', data => void this.followRating(data), this.siteId),
        ];
    }

    override async ngOnInit(): Promise<void> {
        await super.ngOnInit();
        // The screen can be left while the first load runs. The manager is destroyed by then and
        // must not be started.
        if (!this.isDestroyed) {
            await this.entries!.start(this.splitView);
        }
    }

    ngAfterViewInit(): void {
        // The list scrolls in the menu part of the split view, which exists once the view has been
        // built.
        this.content = this.splitView.menuContent;
    }

    /**
     * Lets go of the listeners and the manager, but not of the source, which other pages may still
     * use. The question marks are for a screen that closes before prepare has run.
     */
    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.observers.forEach(observer => observer.off());
        this.sourceUnsubscribe?.();
        this.entries?.destroy();
    }

    protected async addEntry(): Promise<void> {
        await this.openPage('new');
    }

    /** Also ends a search, whose results have no order to choose. */
    protected async switchMode(order: string): Promise<void> {
        void this.content?.scrollToTop();
        // During a search the order is just noted, and the load that ends the search picks it up.
        // Using choose as well would load twice.
        if (this.source?.query) {
            this.loader.choice.order = order;
            await this.search('');
        } else {
            await this.loader.choose({ order });
        }
    }

    protected async search(query: string): Promise<void> {
        const { source } = this;

        if (source) {
            // Has to be set before loading, because the source looks at it to decide between
            // searching and reading in order.
            source.query = query;
            await this.showLoadingAndFetch();
            // Looks at the source again, as the query may have changed during the load. Ending a
            // search logs nothing.
            if (source.query) {
                this.analyticsLogEvent('mod_glossary_get_entries_by_search', {
                    data: { mode: 'search', hook: source.query, fullsearch: 1 },
                });
            }
        }
    }

    /**
     * A failure stays here as a flag, and the entries loaded so far remain. The callback runs
     * either way, or the loading element would go on waiting.
     */
    protected async loadMoreEntries(complete: () => void): Promise<void> {
        this.loadMoreError = false;
        try {
            await this.entries?.load();
        } catch {
            this.loadMoreError = true;
        } finally {
            complete();
        }
    }

    protected override getWork(): WorkOfScreen<GlossarySyncResult> {
        return {
            service: AddonModGlossarySync.instance,
            syncId: AddonModGlossarySync.getGlossarySyncId(this.module.instance ?? 0),
        };
    }

    protected override async sync(): Promise<GlossarySyncResult> {
        return AddonModGlossarySync.syncGlossary(this.module.instance ?? 0, this.module.id, this.siteId);
    }

    protected override async invalidateContent(): Promise<void> {
        await this.source?.invalidateCache();
    }

    /**
     * Until the returned function runs, the fields of the screen keep their values, so a failed
     * load leaves them as they were.
     */
    protected override async fetchContent(refresh = false, sync = false): Promise<ShowContent> {
        const entries = this.entries!;
        const source = entries.getSource();
        const glossary = await source.loadGlossary();
        // Taken after loadGlossary, since the modes follow from the glossary. If it allows
        // "letter" and "date" and the choice is "author_all", the first mode, "letter_all", is
        // used. If it allows none that is known here, the source keeps its order.
        const { modes } = source;
        const { choice } = this.loader;

        // Not every glossary allows each order.
        source.fetchMode = modes.find(({ key }) => key === choice.order) ?? modes.at(0) ?? source.fetchMode;
        // Written back, so that the selector shows the order in use and not one that was turned
        // down.
        choice.order = source.fetchMode.key;
        const [hasRatings] = await Promise.all([
            AddonModGlossarySync.hasRatings(this.module.id, this.siteId),
            // Whoever hasn't asked for it may have scrolled down.
            readList(entries, {}, { isQuiet: refresh && !sync }).catch((error: unknown) => {
                // What is shown goes on in its own order.
                source.fetchMode = this.shownMode ?? source.fetchMode;
                // Thrown on, so that the caller learns of the failure; just the order is put right
                // here.
                throw error;
            }),
        ]);

        return () => {
            this.shownMode = source.fetchMode;
            this.glossary = glossary;
            this.description = glossary.intro || this.module.description;
            this.canAdd = !!glossary.canaddentry;
            // Ratings that wait can add to what is known about offline work, but their absence
            // doesn't clear it.
            this.hasOffline ||= hasRatings;
            this.loadMoreError = false;
            this.dataRetrieved.emit(glossary);
        };
    }

    protected override async logActivity(): Promise<void> {
        const mode = this.source?.fetchMode.viewMode ?? '';

        // The glossary is set when content is shown, so nothing is logged before that. A failed
        // log request is ignored, and completion and analytics still follow.
        if (this.glossary) {
            await ignoreErrors(AddonModGlossary.logModeView(this.glossary.id, mode));
            this.checkCompletion();
            this.analyticsLogEvent('mod_glossary_view_glossary', { data: { mode } });
        }
    }

    private async followRating({ instanceId }: { instanceId: number }): Promise<void> {
        // The event names a course module, not a glossary, so it is compared with the module's id.
        if (instanceId === this.module.id) {
            const { service, syncId } = this.getWork();
            const waiting = await Promise.all([
                service.hasWork(syncId, this.siteId),
                AddonModGlossarySync.hasRatings(instanceId, this.siteId),
            ]);
            // Set anew instead of added to, because a rating that has been sent may have been the
            // last thing waiting.
            this.hasOffline = waiting.includes(true);
        }
    }

    private showItems(items: GlossaryListItem[]): void {
        const { fetchMode, query } = this.source!;
        // The group of the entry before. Offline entries return early and leave it alone, so they
        // don't break up a group.
        let last: number | string | undefined;

        const listed = items.map((item): ListedEntry => {
            if (isOfflineEntry(item)) {
                return { item, isWaiting: true };
            }

            const divider = query ? undefined : fetchMode.getDivider?.(item);
            const group = fetchMode.getGroup?.(item) ?? divider;
            // Letters A, A, B give the dividers A, none, B. By author the user id counts, so two
            // people of the same name who follow each other get a divider each. Orders by date
            // have neither group nor divider, so nothing is ever new.
            const isNew = group !== last;
            last = group;

            return {
                item,
                isWaiting: false,
                isPending: item.approved === false,
                divider: isNew ? divider : undefined,
            };
        });
        const known = this.stretches;

        // What is on the screen already isn't looked at again when more comes below it.
        this.stretches = Array.from({ length: Math.ceil(listed.length / STRETCH) }, (_, index) => {
            // 60 entries make stretches of 25, 25 and 10.
            const stretch = listed.slice(index * STRETCH, (index + 1) * STRETCH);
            // Compares the objects themselves, so an entry that was read again as a new object
            // counts as changed. The divider is compared too, since it depends on the entry
            // before.
            const isSame = (entry: ListedEntry, position: number): boolean =>
                entry.item === known[index]?.[position]?.item && entry.divider === known[index][position].divider;

            // If 60 entries grow to 85, the first two stretches are kept, the third is replaced
            // because it grows from 10 to 25, and a fourth of 10 is added.
            return known[index]?.length === stretch.length && stretch.every(isSame) ? known[index] : stretch;
        });
    }
}
