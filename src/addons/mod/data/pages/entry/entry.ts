/*
 * Shows one entry of a database activity, with steps to its neighbours, a choice of group and a
 * note of what still waits on the device. An entry id, a place in the list or both say what to
 * show; findEntry settles on an entry, and readEntry fetches it, fills the template and writes the
 * place back into the loader's choice. Stepping and changing the group alter that choice and let
 * the loader read again. Two listeners follow entries that are changed, sent, deleted or still
 * stored after a sync.
 */
import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCommentsCommentsComponent } from '@core/features/comments/components/comments/comments';
import { CoreComments } from '@core/features/comments/services/comments';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreRatingAggregateComponent } from '@core/features/rating/components/aggregate/aggregate';
import { CoreRatingRateComponent } from '@core/features/rating/components/rate/rate';
import type { RatingInfo } from '@core/features/rating/services/types';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { DATA_COMMENTS } from '@core/site-protocol/data';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModDataTemplateComponent } from '../../components/template/template';
import { AddonModData, AddonModDataProvider } from '../../services/data';
import { AddonModDataOffline } from '../../services/data-offline';
import { AddonModDataSync } from '../../services/data-sync';
import type { DatabaseOfflineRow } from '../../services/database/data';
import { AddonModDataHelper } from '../../services/entries';
import { fillEntry } from '../../services/entry-templates';
import { DATA_ENTRY_CHANGED } from '../../services/events';
import { readGroupInfo } from '../../services/groups';
import type { FilledTemplate } from '../../services/templates';
import type { DatabaseActivity, DatabaseEntry, DatabaseField } from '../../services/types';

/** An entry by its id, or by its place in the list that the user came from. Those of the device have places below 0. */
interface Place {
    entryId?: number;
    offset?: number;
    groupId: number;
}

/**
 * What findEntry settled on. Without an offset the entry was taken by its id alone; its neighbours
 * aren't known then, and both flags are false.
 */
interface FoundEntry {
    entryId: number;
    offset?: number;
    hasPrevious: boolean;
    hasNext: boolean;
}

const { PER_PAGE } = AddonModDataProvider;

/** One entry, and the way to those before and after it. */
@Component({
    selector: 'page-addon-mod-data-entry',
    imports: [
        AddonModDataTemplateComponent,
        CoreCommentsCommentsComponent,
        CoreFormatTextDirective,
        CoreGroupSelectorComponent,
        CoreLoadedComponent,
        CoreRatingAggregateComponent,
        CoreRatingRateComponent,
        CoreUnsentWorkComponent,
        PAGE_PARTS,
    ],
    templateUrl: './entry.html',
    styleUrl: './entry.scss',
})
export class AddonModDataEntryPage implements OnDestroy, OnInit {
    courseId!: number;
    cmId!: number;
    database?: DatabaseActivity;
    entry?: DatabaseEntry;
    ratingInfo?: RatingInfo;
    groupInfo?: ActivityGroupInfo;
    template?: FilledTemplate;
    hasPrevious = false;
    hasNext = false;

    /** Whether the page has to, because the teacher hasn't given them a place. */
    showsComments = false;

    /** What waits of the entry. */
    stored?: DatabaseOfflineRow;

    protected readonly sync = AddonModDataSync.instance;
    protected readonly commentsEnabled = !CoreComments.areCommentsDisabledInSite();
    protected readonly commentArea = DATA_COMMENTS;
    /**
     * The choice outlives a read: choose is given the parts that change, and readEntry completes
     * it with the entry, group and place it ended at.
     */
    protected readonly loader = new CoreLoader<Place>({
        choice: { groupId: 0 },
        read: place => this.readEntry(place),
        forget: async () => {
            await AddonModData.invalidateContent(this.cmId, this.courseId);
            await CoreGroups.invalidateActivityGroupInfo(this.cmId);
            CoreEvents.trigger(
                'core_comments_refresh_comments',
                { contextLevel: 'module', instanceId: this.cmId },
                CoreSites.getCurrentSiteId(),
            );
        },
        logView: () => this.logView(),
    });

    /**
     * The same order goes into the requests for the page, the entry and the page after it. With
     * differing orders, a place would point at another entry.
     */
    private sort = 0;
    private order: 'ASC' | 'DESC' = 'DESC';
    private changeObserver?: ListenerHandle;
    private syncObserver?: ListenerHandle;
    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack();

    ngOnInit(): void {
        const { route } = this;

        try {
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route });
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            // Without these numbers nothing can be read, so the listeners aren't set up either,
            // and ngOnDestroy has to allow for their absence.
            return;
        }

        this.sort = Number(CoreNavigator.getRouteParam('sortBy', { route })) || 0;
        this.order = CoreNavigator.getRouteParam('sortDirection', { route }) === 'ASC' ? 'ASC' : 'DESC';
        this.loader.choice = {
            entryId: CoreNavigator.getRouteNumberParam('entryId', { route }),
            offset: CoreNavigator.getRouteNumberParam('offset', { route }),
            groupId: CoreNavigator.getRouteNumberParam('group', { route }) ?? 0,
        };
        this.changeObserver = CoreEvents.on(
            DATA_ENTRY_CHANGED,
            ({ dataId, deleted, entryId, offlineEntryId }) => {
                // An entry that was just sent is still shown under its temporary id, so both ids
                // of the event are compared with it.
                const isShown = !!this.entry && [entryId, offlineEntryId].includes(this.entry.id);
                if (dataId !== this.database?.id || !isShown) {
                    return;
                }
                // Of three cases, a deletion leaves nothing to show. If the page still has the
                // temporary id, it moves to the site's: any place in the list becomes 0, while
                // undefined stays undefined, as && returns it unchanged. Otherwise the same entry
                // has new contents.
                if (deleted) {
                    void this.goBack();
                } else if (entryId !== this.entry?.id) {
                    // The site has it by now, among the first of its list.
                    void this.loader.choose({ entryId, offset: this.loader.choice.offset && 0 });
                } else {
                    void this.loader.setOutdated();
                }
            },
            CoreSites.getCurrentSiteId(),
        );
        this.syncObserver = CoreEvents.on(
            AddonModDataSync.instance.syncedEvent,
            data => void this.showHeldBack((data as { dataId: number }).dataId),
            CoreSites.getCurrentSiteId(),
        );
    }

    ngOnDestroy(): void {
        this.syncObserver?.off();
        this.changeObserver?.off();
    }

    protected async move(step: number): Promise<void> {
        // readEntry has put the place of the shown entry here. From -1, the last entry of the
        // device, a step of 1 leads to 0, the first of the site.
        const { offset = 0 } = this.loader.choice;

        // The id has to go, because findEntry looks for it first and would stay on the same entry.
        await this.loader.choose({ entryId: undefined, offset: offset + step });
        this.logView();
    }

    protected async setGroup(groupId: number): Promise<void> {
        // The old id and place belong to the list of the former group. With both gone, findEntry
        // starts at the top, where entries of the device come first.
        await this.loader.choose({ groupId, entryId: undefined, offset: undefined });
    }

    /** An action that is still stored after a sync may have been held back: then the site has a newer entry. */
    private async showHeldBack(dataId: number): Promise<void> {
        const { database, entry } = this;

        if (entry && dataId === database?.id && (await AddonModDataOffline.getEntryActions(dataId, entry.id)).length) {
            await this.loader.setOutdated();
        }
    }

    /**
     * The steps build on each other: findEntry gives the id, the entry may give the group, and the
     * access information is asked for that group. The page changes only in the returned function,
     * once all of it is there.
     */
    private async readEntry(place: Place): Promise<ShowContent> {
        const { cmId, courseId } = this;
        const database = await AddonModData.getDatabase(courseId, cmId);
        const [fields, groupInfo] = await Promise.all([
            AddonModData.getFields(database.id, { cmId }),
            ignoreErrors(readGroupInfo(cmId)),
        ]);
        const found = await this.findEntry(database, fields, place);
        const { entry, ratinginfo } = await AddonModDataHelper.fetchEntry(database, fields, found.entryId, {
            groupId: place.groupId,
            sort: this.sort,
            order: this.order,
        });
        // Whoever followed a link has chosen no group.
        const wanted = found.offset === undefined && !place.groupId ? entry.groupid : place.groupId;
        const groupId = groupInfo ? CoreGroups.validateGroupId(wanted, groupInfo) : wanted;
        const [access, rows] = await Promise.all([
            AddonModData.getDatabaseAccessInformation(database.id, { cmId, groupId }),
            AddonModDataOffline.getEntryActions(database.id, found.entryId),
        ]);

        return () => {
            this.database = database;
            this.entry = entry;
            this.groupInfo = groupInfo;
            this.ratingInfo = ratinginfo;
            this.hasPrevious = found.hasPrevious;
            this.hasNext = found.hasNext;
            this.stored = rows.at(0);
            // This has to come before showsComments, which searches the slots for a place for
            // comments. Entries of the device have ids below 0 and get none.
            this.template = fillEntry({ database, fields, access }, entry, groupId);
            this.showsComments =
                entry.id > 0 &&
                !!database.comments &&
                !this.template.slots.some(({ inputs }) => inputs['action'] === 'comments');
            // The list may change while the entry is shown.
            Object.assign(this.loader.choice, { entryId: found.entryId, groupId, offset: found.offset });
        };
    }

    /** By its place, unless only its id is known. */
    private async findEntry(
        database: DatabaseActivity,
        fields: DatabaseField[],
        { entryId, groupId, offset }: Place,
    ): Promise<FoundEntry> {
        if (offset === undefined && entryId) {
            return { entryId, hasPrevious: false, hasNext: false };
        }

        // Places below 0 belong to the first page. If PER_PAGE were 25, place 30 would be on page
        // 1 and place -2 on page 0.
        const page = Math.max(Math.floor((offset ?? 0) / PER_PAGE), 0);
        const options = { cmId: this.cmId, groupId, sort: this.sort, order: this.order };
        const { entries, offlineEntries } = await AddonModDataHelper.fetchEntries(database, fields, {
            ...options,
            page,
        });
        const listed = [...offlineEntries, ...entries];
        // Turns the place into an index of listed, where the entries of the device come first. On
        // page 0 with two of those, -2 gives 0, -1 gives 1 and 0 gives 2. Without a place it is
        // the top.
        const wanted = offset === undefined ? 0 : offset - page * PER_PAGE + offlineEntries.length;
        // The list may have changed since the user left it.
        const known = listed.findIndex(({ id }) => id === entryId);
        // The id wins over the place if the list still has it. Otherwise the index is kept within
        // the list: with 3 entries, 5 becomes 2. An empty list gives -1, which isn't used, as the
        // checks below leave first.
        const index = known >= 0 ? known : Math.min(Math.max(wanted, 0), listed.length - 1);

        // An entry that is no longer on this page is still shown, but as if from a link, since its
        // neighbours can't be told from here.
        if (entryId && known < 0) {
            return { entryId, hasPrevious: false, hasNext: false };
        }
        if (!listed.length) {
            throw new CoreError(Translate.instant('addon.mod_data.norecords'));
        }

        // The offset reverses the sum above: on page 0 with two entries of the device, index 1
        // gives -1. The next page is asked for only at the end of a full one, as a shorter page
        // already ends the list.
        return {
            entryId: listed[index].id,
            offset: page * PER_PAGE + index - offlineEntries.length,
            hasPrevious: page > 0 || index > 0,
            hasNext:
                index + 1 < listed.length ||
                (entries.length >= PER_PAGE &&
                    (await AddonModData.getEntries(database.id, { ...options, page: page + 1 })).entries.length > 0),
        };
    }

    /**
     * Runs for the loader and after each step to a neighbour. Nothing here is waited for, so
     * logging doesn't hold up the page, and a failure of the first call is dropped.
     */
    private logView(): void {
        const { courseId, database, entry, cmId } = this;
        if (!database || !entry) {
            return;
        }

        void ignoreErrors(AddonModData.logView(database.id));
        void CoreCourse.storeModuleViewed(courseId, cmId);
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_data_view_database',
            name: database.name,
            data: { id: entry.id, databaseid: database.id, category: 'data' },
            url: `/mod/data/view.php?d=${database.id}&rid=${entry.id}`,
        });
    }
}
