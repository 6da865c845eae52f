/*
 * Shows one glossary entry, read from the site or from what waits on the device, and lets the user
 * edit or delete it. The slug from the address decides which of the two it is, and the loader asks
 * it again at each read. Both ways of reading hand back a function that sets the fields, so
 * nothing on the page changes until all requests have succeeded. Events about the entry can
 * replace the slug and then mark the content as outdated, which is how a waiting entry turns into
 * the site's without leaving the page. Deleting relies on the same slug, read after a running
 * synchronization has had time to end.
 */
import { Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreLocalFileComponent } from '@core/components/local-file/local-file';
import { confirmDeletingText, describeFiles } from '@core/components/newer-version/newer-version';
import { PAGE_PARTS } from '@core/components/parts';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import { CoreCommentsCommentsComponent } from '@core/features/comments/components/comments/comments';
import { CoreComments } from '@core/features/comments/services/comments';
import { CoreRatingAggregateComponent } from '@core/features/rating/components/aggregate/aggregate';
import { CoreRatingRateComponent } from '@core/features/rating/components/rate/rate';
import type { RatingInfo } from '@core/features/rating/services/types';
import { CoreTagListComponent } from '@core/features/tag/components/tag-list/tag-list';
import { CoreTag } from '@core/features/tag/services/tag';
import type { FileEntry } from '@core/native/file-system';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { GLOSSARY_FORMATS_WITH_AUTHOR, GLOSSARY_FORMATS_WITH_DATE } from '@core/site-protocol/glossary';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';
import { waitBriefly } from '@core/utils/wait-briefly';
import { AddonModGlossaryEntriesSource, AddonModGlossaryEntryEntriesSwipeManager } from '../../classes/entries-source';
import { OFFLINE_ENTRY_PREFIX } from '../../component';
import { type GlossaryOfflineRow, OFFLINE_ENTRIES_TABLE_NAME } from '../../services/database/glossary';
import { GLOSSARY_ENTRY_ADDED, GLOSSARY_ENTRY_UPDATED, type GlossaryEntryChange } from '../../services/events';
import { AddonModGlossary, AddonModGlossaryProvider } from '../../services/glossary';
import { AddonModGlossaryOffline } from '../../services/glossary-offline';
import { AddonModGlossarySync } from '../../services/glossary-sync';
import type { GlossaryEntry, GlossaryRecord } from '../../services/types';

/** An entry of a glossary, with all that belongs to it. One swipes to the next. */
@Component({
    selector: 'page-addon-mod-glossary-entry',
    imports: [
        CoreCommentsCommentsComponent,
        CoreFileComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreLocalFileComponent,
        CoreRatingAggregateComponent,
        CoreRatingRateComponent,
        CoreSwipeNavigationDirective,
        CoreTagListComponent,
        CoreUserAvatarComponent,
        PAGE_PARTS,
    ],
    templateUrl: './entry.html',
    styleUrl: './entry.scss',
})
export class AddonModGlossaryEntryPage implements OnDestroy, OnInit {
    /**
     * Undefined while the template shows no comments, hence the optional call when refreshing.
     */
    @ViewChild(CoreCommentsCommentsComponent) protected comments?: CoreCommentsCommentsComponent;

    courseId!: number;
    cmId!: number;
    glossary?: GlossaryRecord;
    onlineEntry?: GlossaryEntry;
    offlineEntry?: GlossaryOfflineRow;
    offlineEntryFiles: FileItem[] = [];

    /** The site has refused the entry that waits. */
    isRefused = false;
    ratingInfo?: RatingInfo;
    canEdit = false;
    canDelete = false;
    entries?: AddonModGlossaryEntryEntriesSwipeManager;

    protected readonly component = AddonModGlossaryProvider.COMPONENT;
    /**
     * Asked once, when the page is created. A later change of the setting isn't noticed here.
     */
    protected readonly commentsEnabled = !CoreComments.areCommentsDisabledInSite();
    protected readonly tagsEnabled = CoreTag.areTagsAvailableInSite();
    protected readonly loader = new CoreLoader({
        read: () => (this.timeCreated ? this.loadOfflineEntry() : this.loadOnlineEntry()),
        forget: async () => {
            // Not awaited, and a failure is dropped: the comments neither delay nor break the
            // refresh of the entry.
            void ignoreErrors(this.comments?.doRefresh());
            await AddonModGlossary.invalidateEntry(Number(this.slug));
        },
        errorText: 'addon.mod_glossary.errorloadingentry',
        logView: () => this.logView(),
    });

    /**
     * Set from the address at the start and replaced by the site's id once a waiting entry has
     * been sent. Read it as late as possible, as it can change during any await.
     */
    private slug = '';
    private entryUpdatedObserver?: ListenerHandle;
    private entrySentObserver?: ListenerHandle;
    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack();

    protected get entry(): GlossaryEntry | GlossaryOfflineRow | undefined {
        return this.onlineEntry ?? this.offlineEntry;
    }

    protected get showAuthor(): boolean {
        return GLOSSARY_FORMATS_WITH_AUTHOR.includes(this.glossary?.displayformat ?? '');
    }

    protected get showDate(): boolean {
        return GLOSSARY_FORMATS_WITH_DATE.includes(this.glossary?.displayformat ?? '');
    }

    /** What waits is changed on the device, and the rest on the site. */
    protected get isWithinReach(): boolean {
        // Also true before anything is loaded, as there is no site entry then.
        return !this.onlineEntry || CoreNetwork.isOnline();
    }

    /** Of an entry that waits: when it was written. */
    private get timeCreated(): number {
        // The prefix followed by 1700000000000 gives that number, while a slug of 50 gives 0. Zero
        // is falsy, so callers also use this to tell whether the entry waits.
        return this.slug.startsWith(OFFLINE_ENTRY_PREFIX) ? Number(this.slug.slice(OFFLINE_ENTRY_PREFIX.length)) : 0;
    }

    ngOnInit(): void {
        const { route } = this;
        const siteId = CoreSites.getCurrentSiteId();

        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route });
            this.slug = CoreNavigator.getRequiredRouteParam('entrySlug', { route });
        } catch (error) {
            // Without its parameters the page can't load anything. Returning here leaves the swipe
            // manager and the listeners unset, which is why they are optional when the page is
            // destroyed.
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        this.entries = new AddonModGlossaryEntryEntriesSwipeManager(
            CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonModGlossaryEntriesSource, [
                this.courseId,
                this.cmId,
                route.snapshot.data['glossaryPathPrefix'] ?? '',
            ]),
        );
        void this.entries.start();
        // Bound to the site that is current now, so events of other sites don't reach the page.
        this.entryUpdatedObserver = CoreEvents.on(GLOSSARY_ENTRY_UPDATED, change => this.follow(change), siteId);
        // An added entry can be the one on the page: it arrives with the time by which the page
        // knows it, and with its new id.
        this.entrySentObserver = CoreEvents.on(GLOSSARY_ENTRY_ADDED, change => this.follow(change), siteId);
    }

    ngOnDestroy(): void {
        this.entries?.destroy();
        this.entryUpdatedObserver?.off();
        this.entrySentObserver?.off();
    }

    /**
     * The slug follows the entry: when a waiting one has become 50 on the site, this leads to
     * `../50/edit`.
     */
    protected async editEntry(): Promise<void> {
        // The address is that of an entry that waits also when it has been sent.
        await CoreNavigator.navigate(`../${this.slug}/edit`);
    }

    /**
     * A rejection on the way, such as a no to the question about a newer version, goes on to the
     * caller. Neither the message nor the way back is reached then.
     */
    protected async deleteEntry(): Promise<void> {
        // The page can load a newer version while the user is asked.
        const { glossary, offlineEntry, onlineEntry } = this;
        if (!glossary) {
            return;
        }

        await CoreDomUtils.showDeleteConfirm('addon.mod_glossary.areyousuredelete');

        await CoreDomUtils.whileLoading(async () => {
            // It may have been sent while the user was asked. Then its address is that of the site's.
            const sending = AddonModGlossarySync.waitForSync(AddonModGlossarySync.getGlossarySyncId(glossary.id));
            await waitBriefly(sending, CoreSites.getCurrentSite());
            // The slug is read now, but the row is the one from before the question. If the entry
            // was sent meanwhile and the slug became 50, the time is 0 and entry 50 is deleted on
            // the site instead of the row.
            if (this.timeCreated && offlineEntry) {
                await AddonModGlossaryOffline.deleteOfflineEntry(offlineEntry);
            } else {
                // Undefined when the entry was still waiting as the user was asked. There is no
                // site version that they saw then, so nothing is compared.
                if (onlineEntry) {
                    await this.confirmDeleting(onlineEntry);
                }
                await AddonModGlossary.deleteEntry(glossary.id, Number(this.slug));
            }
        });

        void CoreDomUtils.showToast('addon.mod_glossary.entrydeleted', true);
        await this.goBack();
    }

    protected isLocal(file: FileItem): file is FileEntry {
        return valueIsFileEntry(file);
    }

    /**
     * Only a cast, with no check. Call it for files that `isLocal` has turned down.
     */
    protected asRemote(file: FileItem): RemoteFileInfo {
        return file as RemoteFileInfo;
    }

    /** Asks before the user deletes a version that they haven't seen. */
    private async confirmDeleting(shown: GlossaryEntry): Promise<void> {
        const siteId = CoreSites.getCurrentSiteId();
        // Both versions go through this one function, so they differ only where the concept, the
        // definition or the description of the files does. Bog with the text Wet gives
        // `<p>Bog</p><p>Wet.</p>` when no files add to it.
        const describe = ({ attachments, concept, definition }: GlossaryEntry): string =>
            `<p>${concept}</p>${definition}${describeFiles(attachments)}`;

        try {
            await confirmDeletingText(
                {
                    known: describe(shown),
                    // A function, so that the site is read when the comparison needs it and not
                    // when the page was loaded.
                    readOnSite: async () => describe((await AddonModGlossary.getEntryOnSite(shown.id, siteId)).entry),
                },
                siteId,
            );
        } catch (error) {
            // The user has to see the newer version before they decide again.
            void this.loader.setOutdated();

            // Passed on so that `deleteEntry` stops before its request to the site.
            throw error;
        }
    }

    /** What waited is the site's entry once it has been sent. */
    private follow({ glossaryId, entryId, timecreated }: GlossaryEntryChange): void {
        // A waiting entry is known by its time, any other by its id. If the page shows time
        // 1700000000000 and a change brings that time with id 50, it matches, and from then on
        // only changes to 50 do.
        const isShown = this.timeCreated ? timecreated === this.timeCreated : entryId === Number(this.slug);

        // Before the first load there is no glossary to compare, so changes are passed over. Times
        // alone could also match an entry of another glossary.
        if (glossaryId === this.glossary?.id && isShown) {
            // Has to come before the loader is told, as the next read picks its source by the
            // slug. A change without an id, such as an edit of a waiting entry, keeps the slug and
            // just loads again.
            this.slug = entryId ? String(entryId) : this.slug;
            void this.loader.setOutdated();
        }
    }

    private async loadOnlineEntry(): Promise<ShowContent> {
        const [{ entry, permissions, ratinginfo }, glossary] = await Promise.all([
            AddonModGlossary.getEntry(Number(this.slug), { cmId: this.cmId }),
            AddonModGlossary.getGlossary(this.courseId, this.cmId),
        ]);
        const [canDelete, canEdit] = await Promise.all([
            AddonModGlossary.canDeleteEntries(),
            AddonModGlossary.canUpdateEntries(),
        ]);

        return () => {
            this.glossary = glossary;
            this.onlineEntry = entry;
            // The page may have shown this entry while it waited. Its row and files would
            // otherwise stay beside the site's version.
            this.offlineEntry = undefined;
            this.offlineEntryFiles = [];
            this.ratingInfo = ratinginfo;
            // Both have to agree. An answer without permissions counts as a no.
            this.canDelete = canDelete && !!permissions?.candelete;
            this.canEdit = canEdit && !!permissions?.canupdate;
        };
    }

    private async loadOfflineEntry(): Promise<ShowContent> {
        // Goes first, not in parallel: the row is looked up by the glossary's id together with the
        // time.
        const glossary = await AddonModGlossary.getGlossary(this.courseId, this.cmId);
        const entry = await AddonModGlossaryOffline.getOfflineEntry(glossary.id, this.timeCreated);
        // Both need the row, but not each other.
        const [files, reason] = await Promise.all([
            AddonModGlossaryOffline.getFiles(entry),
            CoreRefusedWork.getReason(OFFLINE_ENTRIES_TABLE_NAME, entry, CoreSites.getCurrentSiteId()),
        ]);

        return () => {
            this.glossary = glossary;
            this.offlineEntry = entry;
            this.offlineEntryFiles = files;
            // Compared with undefined, so an empty reason still counts as refused.
            this.isRefused = reason !== undefined;
            // The text is still the user's own on the device, so no permission of the site is
            // asked for.
            this.canDelete = this.canEdit = true;
        };
    }

    private async logView(): Promise<void> {
        const { glossary, onlineEntry } = this;
        // Views of a waiting entry aren't logged, as it has no id on the site.
        if (!glossary || !onlineEntry) {
            return;
        }

        // A failure here is dropped, so the analytics event below is still sent.
        await ignoreErrors(AddonModGlossary.logEntryView(onlineEntry.id, glossary.id));
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_glossary_get_entry_by_id',
            name: onlineEntry.concept,
            data: { id: onlineEntry.id, glossaryid: glossary.id, category: 'glossary' },
            url: `/mod/glossary/showentry.php?eid=${onlineEntry.id}`,
        });
    }
}
