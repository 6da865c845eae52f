/*
 * Shows the entries of one database page by page, with a search, a choice of group and a way to
 * add entries. Data comes in two stages: fetchContent reads the database with its fields, groups
 * and access, and readEntries then reads the list through a loader of its own, which needs the
 * results of the first stage. Both return a function that sets the state, so the values on the
 * screen change together once the reads are done. Events about changed entries renew the list, and
 * those about ratings renew the mark for unsent data.
 */
import { Component, type OnDestroy } from '@angular/core';
import { CoreLoader, type Load, type ShowContent } from '@core/classes/loader/loader';
import type { SyncResult } from '@core/classes/outbox/outbox';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreCourseModuleMainActivityComponent } from '@core/features/course/classes/main-activity-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { hasClosedOffline } from '@core/features/course/services/closing-date';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModData, AddonModDataProvider } from '../../services/data';
import { AddonModDataOffline } from '../../services/data-offline';
import { AddonModDataSync } from '../../services/data-sync';
import { AddonModDataHelper } from '../../services/entries';
import { fillList } from '../../services/entry-templates';
import { DATA_ENTRY_CHANGED } from '../../services/events';
import { readGroupInfo } from '../../services/groups';
import { isOpen } from '../../services/is-open';
import { type DatabaseSearchState, getEmptySearch } from '../../services/search-state';
import type { FilledTemplate } from '../../services/templates';
import type { DatabaseAccessInfo, DatabaseActivity, DatabaseEntry, DatabaseField } from '../../services/types';
import { AddonModDataSearchComponent } from '../search/search';
import { AddonModDataTemplateComponent } from '../template/template';

const { PER_PAGE } = AddonModDataProvider;

/** The entries of a database, as its teacher has laid them out. */
@Component({
    selector: 'addon-mod-data-index',
    imports: [
        AddonModDataTemplateComponent,
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreEmptyBoxComponent,
        CoreGroupSelectorComponent,
        CoreLoadedComponent,
        CoreLoadingComponent,
        CoreNoticeComponent,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModDataIndexComponent extends CoreCourseModuleMainActivityComponent implements OnDestroy {
    protected override readonly service = AddonModData;
    protected override readonly sender = AddonModDataSync;

    database?: DatabaseActivity;
    fields: DatabaseField[] = [];
    groupInfo?: ActivityGroupInfo;
    /**
     * Set early by readEntries while no list is shown yet, and again together with the list. It
     * stays false for a database without fields, whatever rights the site gives.
     */
    canAdd = false;
    totalCount = 0;
    /**
     * Undefined when neither sent nor unsent entries were found.
     */
    template?: FilledTemplate;

    /** Why there is nothing to see yet, or no more. */
    closedText = '';

    /** How many entries the user has to add before those of others show. */
    missingCount = 0;

    protected readonly entries = new CoreLoader<{ groupId: number; search: DatabaseSearchState }>({
        choice: { groupId: 0, search: getEmptySearch() },
        read: ({ groupId, search }, load) => this.readEntries(groupId, search, load),
        // Before fetchContent has set the database there is no id, and so nothing to forget.
        forget: async () => this.database && AddonModData.invalidateDatabaseWSData(this.database.id),
    });

    private observers: ListenerHandle[] = [];

    protected get search(): DatabaseSearchState {
        return this.entries.choice.search;
    }

    /**
     * Pages count from 0. If a page held 25 entries and there were 50 in total, page 0 would give
     * 25 < 50 and have a next page, while page 1 would give 50 < 50 and have none.
     */
    protected get hasNextPage(): boolean {
        return (this.search.page + 1) * PER_PAGE < this.totalCount;
    }

    protected override prepare(): void {
        super.prepare();
        this.loader.followTime();

        this.entries.follow(params => {
            // A route without a group counts as 0. The groups may not be known yet at this point;
            // the number is then taken as it is, and fetchContent validates it once it has read
            // them.
            const groupId = CoreNavigator.getRouteNumberParam('group', { params }) ?? 0;

            this.entries.choice = {
                groupId: this.groupInfo ? CoreGroups.validateGroupId(groupId, this.groupInfo) : groupId,
                search: getEmptySearch(),
            };
        });
        // Events of other databases on the same site arrive here too, so the handlers compare ids
        // first: entries by the id of the database, ratings by that of the course module.
        this.observers = [
            CoreEvents.on(
                DATA_ENTRY_CHANGED,
                ({ dataId }) => dataId === this.database?.id && void this.followChange(),
                this.siteId,
            ),
            CoreEvents.on('core_rating_saved', data => void this.followRating(data), this.siteId),
            CoreEvents.on('core_rating_synced', data => void this.followRating(data), this.siteId),
        ];
    }

    /**
     * The handles from prepare are given back here, or the handlers would go on reading for a page
     * that is gone.
     */
    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.observers.forEach(observer => observer.off());
    }

    /**
     * The dialog gives nothing back when it is closed without a search, and the list then stays as
     * it is. A new search starts at page 0, because the old page number belonged to other results.
     */
    protected async showSearch(): Promise<void> {
        const search = await CoreDomUtils.openModal<DatabaseSearchState>({
            component: AddonModDataSearchComponent,
            componentProps: { search: this.search, fields: this.fields, database: this.database },
        });

        if (search) {
            await this.entries.choose({ search: { ...search, page: 0 } });
            this.logSearch(search);
        }
    }

    /** Another group's entries begin at the first page. */
    protected async setGroup(groupId: number): Promise<void> {
        await this.entries.choose({ groupId, search: { ...this.search, page: 0 } });
    }

    protected async resetSearch(): Promise<void> {
        await this.entries.choose({ search: getEmptySearch() });
    }

    /**
     * Scrolls after the choice has been awaited, so that the reader begins at the top of the new
     * page and not of the old one.
     */
    protected async showPage(page: number): Promise<void> {
        await this.entries.choose({ search: { ...this.search, page } });
        await this.content?.scrollToTop();
    }

    protected async addEntry(): Promise<void> {
        await this.openPage('edit', { group: this.entries.choice.groupId });
    }

    protected override sync(): Promise<SyncResult> {
        return AddonModDataSync.syncDatabase(this.module.instance ?? 0, this.module.id, this.siteId);
    }

    /**
     * Here instanceId holds the id of the course module and not of the database, as the context
     * level of the comments event asks for.
     */
    protected override async invalidateContent(): Promise<void> {
        const instanceId = this.module.id;

        await AddonModData.invalidateContent(instanceId, this.courseId);
        await CoreGroups.invalidateActivityGroupInfo(instanceId);
        CoreEvents.trigger('core_comments_refresh_comments', { contextLevel: 'module', instanceId }, this.siteId);
    }

    /**
     * The database comes first because the later reads need its id; those then run side by side.
     * If the groups can't be read, the ones known from before are used, so that this alone doesn't
     * fail the page.
     */
    protected override async fetchContent(refresh?: boolean): Promise<ShowContent> {
        const cmId = this.module.id;
        const database = await AddonModData.getDatabase(this.courseId, cmId);
        const [access, groupInfo, fields, hasOffline] = await Promise.all([
            this.readAccess(database),
            ignoreErrors(readGroupInfo(cmId), this.groupInfo),
            AddonModData.getFields(database.id, { cmId }),
            this.findOffline(database.id),
        ]);

        return () => {
            this.database = database;
            this.fields = fields;
            this.groupInfo = groupInfo;
            this.description = database.intro;
            this.hasOffline = hasOffline;
            // The text stays empty as soon as either the site's answer or the dates say that the
            // database is open.
            this.closedText = access.timeavailable || isOpen(database) ? '' : getClosedText(database);
            if (groupInfo) {
                // The choice may hold a group that was taken from the route before the groups were
                // known, so it is checked before the list goes on with it.
                this.entries.choice.groupId = CoreGroups.validateGroupId(this.entries.choice.groupId, groupInfo);
            }
            this.dataRetrieved.emit(database);
            if (refresh && this.entries.isLoaded) {
                void this.entries.setOutdated();
            }
        };
    }

    /** What was stored before the database has opened or closed holds no longer, for no group. */
    private async readAccess(database: DatabaseActivity): Promise<DatabaseAccessInfo> {
        const read = (): Promise<DatabaseAccessInfo> =>
            AddonModData.getDatabaseAccessInformation(database.id, { cmId: this.module.id });
        // An answer that agrees with the dates is used as it is. If it was stored while the
        // database was closed, timeavailable is false; once isOpen gives true the two differ, and
        // the answer is asked for again.
        const access = await read();
        if (access.timeavailable === isOpen(database)) {
            return access;
        }

        // Without this the second read could give back the same stored answer.
        await AddonModData.invalidateDatabaseAccessInformationData(database.id);
        const newest = await read();
        // Teachers may come in at any time.
        const isClosed = !newest.canapprove && hasClosedOffline(database.timeavailableto);

        // Even the second answer can be an old one. For users who can't approve entries the
        // closing date then overrules timeavailable, in a copy that leaves the rest of the answer
        // unchanged.
        return isClosed ? { ...newest, timeavailable: false } : newest;
    }

    /**
     * Reads the rights, one page of entries and the mark for unsent data side by side. A search
     * asks the site and then has offline changes laid over its answer, while the plain list gets
     * both from fetchEntries. The database has to be set before this runs.
     */
    private async readEntries(groupId: number, search: DatabaseSearchState, load: Load): Promise<ShowContent> {
        const { fields } = this;
        const database = this.database!;
        const { page, sortBy: sort, sortDirection: order } = search;
        const options = { cmId: this.module.id, groupId, page, sort, order };
        const canAdd = ({ canaddentry }: DatabaseAccessInfo): boolean => canaddentry && fields.length > 0;
        const [access, found, hasOffline] = await Promise.all([
            AddonModData.getDatabaseAccessInformation(database.id, { cmId: this.module.id, groupId }).then(access => {
                // The user can add entries even if the list fails to load. A list that is already shown keeps its own rights.
                if (load.isNewest() && !this.entries.isLoaded) {
                    this.canAdd = canAdd(access);
                }

                return access;
            }),
            search.searching
                ? AddonModData.searchEntries(database.id, {
                      ...options,
                      ...(search.searchingAdvanced ? { advSearch: search.advanced } : { search: search.text }),
                  }).then(answer => this.applyOffline(answer))
                : AddonModDataHelper.fetchEntries(database, fields, options),
            this.findOffline(database.id),
        ]);
        const { entries, offlineEntries, totalcount } = found;
        // Say that page 3 is empty and a page holds 25. With 50 entries left, the smaller of 3 and
        // 2, less 1, gives page 1. If the count still says 200, the smaller of 3 and 8 gives page
        // 2. So each retry goes down by at least one page and ends at page 0, where an empty list
        // is accepted.
        if (page && !entries.length) {
            // Entries were deleted and this page no longer exists: show the last page instead.
            const lastPage = Math.max(0, Math.min(page, Math.ceil(totalcount / PER_PAGE)) - 1);

            return this.readEntries(groupId, { ...search, page: lastPage }, load);
        }

        // Unsent entries stand before the sent ones: two of them get the offsets -2 and -1. With
        // 25 to a page, the first entry of page 1 gets 25. Search results get no offset, since it
        // counts within the list that isn't searched.
        const getPlace = (offset: number): Record<string, number | string> => ({
            group: groupId,
            ...(search.searching ? {} : { offset, sortBy: sort, sortDirection: order }),
        });
        const listed = [
            ...offlineEntries.map((entry, index) => ({ entry, place: getPlace(index - offlineEntries.length) })),
            ...entries.map((entry, index) => ({ entry, place: getPlace(page * PER_PAGE + index) })),
        ];
        const template = listed.length ? fillList({ database, fields, access }, listed) : undefined;

        return () => {
            // The page may have been lowered on the way here, so the search that was really read
            // replaces the chosen one. Otherwise the pager would stay on a page that no longer
            // exists.
            this.entries.choice.search = search;
            this.template = template;
            this.totalCount = totalcount;
            this.canAdd = canAdd(access);
            this.missingCount = access.entrieslefttoview ?? 0;
            this.hasOffline = hasOffline;
        };
    }

    /** Whether entries or ratings wait. */
    private async findOffline(dataId: number): Promise<boolean> {
        // If the ratings can't be looked up they count as none, while a failure with the entries
        // is passed on to the caller.
        const found = await Promise.all([
            AddonModDataOffline.hasOfflineData(dataId, this.siteId),
            ignoreErrors(AddonModDataSync.hasRatings(this.module.id, this.siteId), false),
        ]);

        return found.includes(true);
    }

    /** Reloads the list after an entry has changed. If the list has never loaded, unsent entries are still announced. */
    private async followChange(): Promise<void> {
        if (this.entries.isLoaded) {
            await this.entries.setOutdated();
        } else {
            this.hasOffline = await this.findOffline(this.database!.id);
            await this.entries.refresh(undefined, true);
        }
    }

    /**
     * A rating doesn't make the list load again; just the mark for unsent data is looked up anew.
     */
    private async followRating({ instanceId }: { instanceId: number }): Promise<void> {
        if (instanceId === this.module.id && this.database) {
            this.hasOffline = await this.findOffline(this.database.id);
        }
    }

    /**
     * New entries that wait on the device are left out of the results: the site does the matching
     * and doesn't know them yet. Offline changes to entries that it did find are applied.
     */
    private async applyOffline({ entries, totalcount }: { entries: DatabaseEntry[]; totalcount: number }) {
        const rows = await AddonModDataOffline.getDatabaseEntries(this.database!.id, this.siteId);

        return {
            entries: await AddonModDataHelper.applyToEntries(entries, rows, this.fields, this.siteId),
            offlineEntries: [],
            totalcount,
        };
    }

    private logSearch({ searching, searchingAdvanced, sortBy, sortDirection, text }: DatabaseSearchState): void {
        if (searching) {
            // The words are logged for a plain search alone. An advanced one is marked by the
            // number 1 and leaves its fields out.
            const data = {
                perpage: PER_PAGE,
                search: searchingAdvanced ? '' : text,
                sort: sortBy,
                order: sortDirection,
                advanced: Number(searchingAdvanced),
                filter: 1,
            };
            const url = CoreUrlUtils.addParamsToUrl(`/mod/data/view.php?d=${this.database?.id}`, data);

            this.analyticsLogEvent('mod_data_search_entries', { data, url });
        }
    }
}

/**
 * A date that is left out counts as 0. If the database opens at 2000 and it is now 1500, isEarly
 * is true and the text names the opening; otherwise it names the closing. The dates are in seconds
 * and are turned into milliseconds for userDate, so 2000 becomes 2000000.
 */
function getClosedText({ timeavailablefrom = 0, timeavailableto = 0 }: DatabaseActivity): string {
    const isEarly = timeavailablefrom > CoreTimeUtils.timestamp();

    return Translate.instant(isEarly ? 'addon.mod_data.notopenyet' : 'addon.mod_data.expired', {
        $a: CoreTimeUtils.userDate((isEarly ? timeavailablefrom : timeavailableto) * 1000),
    });
}
