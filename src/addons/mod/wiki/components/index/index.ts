/*
 * Shows one page of one part of a wiki and leads to the others. The route's parameters say what is
 * wanted; fetchContent finds the part, merges the site's pages with those that wait on the device,
 * and returns a function that fills the fields together. The getters and the sync identifiers are
 * derived from those fields. Other pages and parts open as screens of their own through open, and
 * the form through openEditor. News comes back in two ways: edited data picked up when the screen
 * is entered, and an event when a waiting page has been created on the site.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import type { Params } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import type { ShowContent } from '@core/classes/loader/loader';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import {
    CoreCourseModuleMainActivityComponent,
    type WorkOfScreen,
} from '@core/features/course/classes/main-activity-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreCourseTocPanelComponent } from '@core/features/course/components/table-of-contents/toc-panel';
import { CoreTagListComponent } from '@core/features/tag/components/tag-list/tag-list';
import { CoreTag } from '@core/features/tag/services/tag';
import { CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CorePath } from '@core/singletons/path';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { openWikiForm, openWikiPage, type WikiPageParams } from '../../classes/open-page';
import { readSubwikiList } from '../../classes/subwiki-list';
import type { WikiNewPageRow } from '../../services/database/wiki';
import type {
    ListedWikiPage,
    SubwikiKey,
    WikiEditedPageData,
    WikiPageContents,
    WikiRecord,
    WikiSubwiki,
    WikiSubwikiListEntry,
} from '../../services/types';
import { AddonModWiki, AddonModWikiProvider } from '../../services/wiki';
import { AddonModWikiOffline, getSubwikiOfPage, toSubwikiKey } from '../../services/wiki-offline';
import { AddonModWikiSync, type WikiSyncResult } from '../../services/wiki-sync';

/** In the list of pages, the way back. No page is called so: titles have no line breaks. */
const HOME = '\n';

/** A page of a wiki. Each page that people go to is a screen of its own. */
@Component({
    selector: 'addon-mod-wiki-index',
    imports: [
        BASIC_PARTS,
        CoreComboboxComponent,
        CoreCourseModuleInfoComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreTagListComponent,
        CoreUnsentWorkComponent,
        FORM_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModWikiIndexComponent
    extends CoreCourseModuleMainActivityComponent<WikiSyncResult>
    implements OnDestroy, OnInit
{
    protected override readonly service = AddonModWiki;
    /**
     * logActivity calls checkCompletion itself, and does so for a view of the wiki but not for one
     * of a single page.
     */
    protected override checkCompletionAfterLog = false;

    wiki?: WikiRecord;

    /** The parts of the wiki that the user can choose from. */
    subwikis: WikiSubwikiListEntry[] = [];
    /**
     * The same object as in one of the entries of subwikis. getIndex and goToSubwiki compare by
     * identity, so a copy here would break both.
     */
    currentSubwiki?: WikiSubwiki;

    /** All pages of the part, those that wait included. */
    subwikiPages: ListedWikiPage[] = [];

    /** The page on the site that is shown. */
    onlinePage?: WikiPageContents;

    /** The page that waits and is shown. */
    offlinePage?: WikiNewPageRow;
    canEdit = false;

    protected readonly tagsEnabled = CoreTag.areTagsAvailableInSite();
    protected readonly wikiSync = AddonModWikiSync.instance;

    /** Whether this is the wiki itself, and no page that somebody went to from there. */
    protected isFirstScreen = true;

    /** What this screen was opened for. Without a page it is the wiki's first one. */
    private params: WikiPageParams = {};
    /**
     * Read once in prepare and kept. The wiki service is told of the opening and the closing under
     * this path, so both must use the same value even if the app has moved on by then.
     */
    private currentPath = '';
    private pageCreatedObserver?: ListenerHandle;

    /**
     * Empty when the wiki's first page was asked for and neither the site nor the device has it.
     */
    protected get pageTitle(): string {
        return this.onlinePage?.title ?? this.offlinePage?.title ?? this.params.pageTitle ?? '';
    }

    protected get pageContent(): string {
        const { offlinePage, onlinePage } = this;
        // Pages from the site link to their form by a relative address, which would lead nowhere
        // in the app. A link to "edit.php?title=X" gets the site's address and "/mod/wiki/" in
        // front. The content of a waiting page is returned unchanged.
        const editUrl = CorePath.concatenatePaths(CoreSites.getCurrentSite()?.getURL() ?? '', '/mod/wiki/edit.php');

        return (
            offlinePage?.cachedcontent ??
            (onlinePage?.cachedcontent ?? '').trim().replaceAll('href="edit.php', `href="${editUrl}`)
        );
    }

    /** A page that waits is changed on the device, and one that the site has only there. */
    protected get isWithinReach(): boolean {
        return !this.onlinePage || CoreNetwork.isOnline();
    }

    /**
     * -1 until a part has been loaded.
     */
    protected getIndex(): number {
        return this.subwikis.findIndex(({ subwiki }) => subwiki === this.currentSubwiki);
    }

    protected get syncId(): string {
        return AddonModWikiSync.getSubwikiBlockId(this.getSubwikiKey());
    }

    /**
     * May be read only while offlinePage is set. The event handler in prepare compares the titles
     * first, which rules out a missing page before it gets here.
     */
    protected get offlineSyncId(): string {
        return AddonModWikiSync.getSubwikiBlockId(getSubwikiOfPage(this.offlinePage!));
    }

    protected override prepare(): void {
        super.prepare();

        this.loader.follow(
            params => this.readParams(params),
            () => this.followLink(),
        );
        this.currentPath = CoreNavigator.getCurrentPath();
        this.pageCreatedObserver = CoreEvents.on(
            AddonModWikiProvider.PAGE_CREATED_EVENT,
            ({ pageId, pageTitle, ...subwiki }) => {
                // Other parts may have a page of that title.
                if (
                    this.offlinePage?.title === pageTitle &&
                    this.offlineSyncId === AddonModWikiSync.getSubwikiBlockId(subwiki)
                ) {
                    // With the id, the next fetch asks the site for this page instead of looking
                    // for a title, and later logging treats the screen as a view of a page.
                    this.params = { ...this.params, pageId };
                    void this.showCreatedPage();
                }
            },
            this.siteId,
        );
    }

    override async ngOnInit(): Promise<void> {
        await super.ngOnInit();
        // The map lists subwikiPages, which fetchContent fills, so the start of the base class is
        // awaited first.
        await this.openLinkedMap();
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.pageCreatedObserver?.off();
        // Without a wiki the content was never put on the screen, so wikiPageOpened wasn't called
        // and there is nothing to close.
        if (this.wiki) {
            AddonModWiki.wikiPageClosed(this.wiki.id, this.currentPath);
        }
    }

    override ionViewDidEnter(): void {
        super.ionViewDidEnter();

        // The form is a screen above this one, so its result is collected when this one comes into
        // view again.
        const edited = AddonModWiki.consumeEditedPageData();
        if (edited) {
            void this.showEditedPage(edited);
        }
    }

    /** Opens another part of the wiki in the place of this one, so that "Back" leaves the wiki. */
    protected async goToSubwiki({ subwiki }: WikiSubwikiListEntry): Promise<void> {
        if (subwiki !== this.currentSubwiki) {
            const { id: subwikiId, userid: userId, groupid: groupId } = subwiki;

            await this.open({ subwikiId, userId, groupId }, true);
        }
    }

    /** Lists all pages, and the way back to where the wiki was entered. */
    protected async openMap(): Promise<void> {
        const { currentPath, pageTitle, subwikiPages, wiki } = this;
        const home = wiki && AddonModWiki.getFirstWikiPageOpened(wiki.id, currentPath);
        // Titles serve as ids because pages that wait have no number. Closing the panel without a
        // choice, or choosing the page already shown, changes nothing.
        const title = await CoreDomUtils.openSideModal<string>({
            component: CoreCourseTocPanelComponent,
            componentProps: {
                title: 'addon.mod_wiki.map',
                entries: [
                    ...(home ? [{ id: HOME, level: 0, title: Translate.instant('addon.mod_wiki.gowikihome') }] : []),
                    ...subwikiPages.map(page => ({ id: page.title, level: 0, title: getMarkup(page) })),
                ],
                selected: pageTitle,
            },
        });

        if (home && title === HOME) {
            await CoreNavigator.navigate(home, { animationDirection: 'back' });
        } else if (title && title !== pageTitle) {
            const page = subwikiPages.find(listed => listed.title === title);

            await this.open({
                ...this.getSubwikiKey(),
                pageId: page && 'id' in page ? page.id : undefined,
                pageTitle: title,
            });
        }
    }

    protected async goToEditPage(): Promise<void> {
        const { offlinePage, onlinePage, wiki } = this;
        // The pageTitle getter isn't used here: it ends in an empty string, and ?? would then not
        // go on to the wiki's first title.
        const pageTitle = onlinePage?.title ?? offlinePage?.title ?? this.params.pageTitle ?? wiki?.firstpagetitle;

        await this.openEditor({ pageId: onlinePage?.id, pageTitle });
    }

    protected async goToNewPage(): Promise<void> {
        // Without a title the form leaves the choice to the writer.
        await this.openEditor({});
    }

    protected override getWork(): WorkOfScreen<WikiSyncResult> {
        return { service: AddonModWikiSync.instance, syncId: this.syncId };
    }

    protected override async sync(): Promise<WikiSyncResult> {
        // Sends what waits for the whole wiki, although syncId names just the part on the screen.
        return AddonModWikiSync.syncWiki(this.module.instance ?? 0, this.module.id, this.siteId);
    }

    protected override isRefreshSyncNeeded({ wikiId }: { wikiId?: number }): boolean {
        // False as long as no wiki is loaded, and for results of other wikis.
        return !!wikiId && wikiId === this.wiki?.id;
    }

    protected override async invalidateContent(): Promise<void> {
        await Promise.all([
            AddonModWiki.invalidateContent(this.module.id, this.courseId),
            CoreGroups.invalidateActivityGroupInfo(this.module.id),
            this.onlinePage && AddonModWiki.invalidatePage(this.onlinePage.id),
        ]);
    }

    /**
     * Each step needs the one before: the wiki gives the parts, the chosen part gives the pages,
     * and the pages give the id of the one to show. Results stay in local variables until the
     * returned function runs, so a failed request leaves the fields as they were.
     */
    protected override async fetchContent(): Promise<ShowContent> {
        const { courseId, module, params } = this;
        const cmId = module.id;
        const wiki = await AddonModWiki.getWiki(courseId, cmId);
        const loaded = await this.readSubwikis(wiki.id);
        const [subwikis, hasOffline] = await Promise.all([
            readSubwikiList(wiki, loaded),
            AddonModWikiOffline.subwikisHaveOfflineData(loaded, this.siteId),
        ]);
        const current = findSubwiki(subwikis, params, CoreSites.getCurrentSiteUserId());
        if (!current) {
            throw new CoreError(Translate.instant('addon.mod_wiki.errornowikiavailable'));
        }

        const key = toSubwikiKey(current);
        // A part whose id isn't above 0 doesn't exist on the site yet, so its online list is empty
        // without a request. It may still have pages waiting on the device.
        const [online, offline] = await Promise.all([
            current.id > 0
                ? AddonModWiki.getSubwikiPages(wiki.id, { groupId: current.groupid, userId: current.userid, cmId })
                : [],
            AddonModWikiOffline.getSubwikiNewPages(key, this.siteId),
        ]);
        // An empty title counts as none. Asked for "Tides" without an id, this skips the search
        // for the first page and takes the online page of that title, say 12. If there is none,
        // pageId stays undefined and the waiting page called "Tides" is shown. With neither id nor
        // title, the page marked as first wins over one that merely has the first page's title.
        const title = params.pageTitle || wiki.firstpagetitle;
        const pageId =
            params.pageId ??
            (params.pageTitle ? undefined : online.find(({ firstpage }) => firstpage)?.id) ??
            online.find(page => page.title === title)?.id;
        const onlinePage = pageId ? await AddonModWiki.getPageContents(pageId, { cmId }) : undefined;

        return () => {
            this.wiki = wiki;
            this.subwikis = subwikis;
            this.onlinePage = onlinePage;
            this.offlinePage = onlinePage ? undefined : offline.find(page => page.title === title);
            this.currentSubwiki = current;
            this.subwikiPages = AddonModWiki.sortPagesByTitle<ListedWikiPage>([
                ...online,
                // The site has refused what it has a page for.
                ...offline.filter(page => !online.some(other => other.title === page.title)),
            ]);
            // Has to follow currentSubwiki, from which getWork derives the syncId.
            this.work = this.getWork();
            // An existing page has its own permission. For one that waits or is still to be
            // written, that of the part counts.
            this.canEdit = onlinePage ? !!onlinePage.caneditpage : current.canedit;
            this.hasOffline = hasOffline;
            this.description = wiki.intro || module.description;
            this.dataRetrieved.emit(wiki);
            AddonModWiki.wikiPageOpened(wiki.id, this.currentPath);
        };
    }

    /**
     * Replaces all parameters at once, so nothing of an earlier link remains.
     */
    private readParams(params: Params): void {
        const getNumber = (name: string): number | undefined => CoreNavigator.getRouteNumberParam(name, { params });

        this.params = {
            pageId: getNumber('pageId'),
            pageTitle: CoreNavigator.getRouteParam('pageTitle', { params }),
            subwikiId: getNumber('subwikiId'),
            userId: getNumber('userId'),
            groupId: getNumber('groupId'),
            action: CoreNavigator.getRouteParam('action', { params }),
        };
        // A part or the "map" action alone still counts as the wiki itself.
        this.isFirstScreen = !this.params.pageId && !this.params.pageTitle;
    }

    private async followLink(): Promise<void> {
        // The pages of the new target have to be loaded before the map can list them.
        await this.loader.restart();
        await this.openLinkedMap();
    }

    private async openLinkedMap(): Promise<void> {
        // The user may have left while the wiki was loading, and the panel would then open over
        // another screen.
        if (this.params.action === 'map' && !this.isDestroyed) {
            await this.openMap();
        }
    }

    private async readSubwikis(wikiId: number): Promise<WikiSubwiki[]> {
        const { subwikiId = 0 } = this.params;
        const cmId = this.module.id;
        const known = await AddonModWiki.getSubwikis(wikiId, { cmId });
        // A part that isn't on the site can't be found by asking again. If the stored list has 3
        // and 4 and a link names 9, the site is asked once more. Should that fail, the stored list
        // is kept and findSubwiki falls back to another part.
        if (subwikiId <= 0 || known.some(({ id }) => id === subwikiId)) {
            return known;
        }

        // The site has made it since the list was stored.
        return ignoreErrors(
            AddonModWiki.getSubwikis(wikiId, { cmId, readingStrategy: ReadingStrategy.PREFER_NETWORK }),
            known,
        );
    }

    protected override async logActivity(): Promise<void> {
        const { onlinePage, params, subwikis, wiki } = this;
        if (!wiki) {
            return;
        }
        // A screen opened by id is logged as a view of that page. One opened by title alone is
        // logged as a view of the wiki.
        if (params.pageId) {
            await this.logPageView();

            return;
        }

        const { groupId = 0, subwikiId, userId = 0 } = params;
        // A failure is ignored, so completion is checked and the event is recorded even when the
        // site couldn't be told.
        await ignoreErrors(AddonModWiki.logView(wiki.id));
        this.checkCompletion();
        this.analyticsLogEvent('mod_wiki_view_wiki', {
            name: onlinePage?.title,
            ...((groupId || userId) && {
                data: { subwiki: subwikiId, userid: userId, groupid: groupId },
                url: getSubwikiUrl(wiki, subwikis, groupId, userId),
            }),
        });
    }

    private async logPageView(): Promise<void> {
        const { onlinePage, wiki } = this;

        // A page that waits has no id on the site, so there is nothing to log for it.
        if (onlinePage && wiki) {
            await ignoreErrors(AddonModWiki.logPageView(onlinePage.id, wiki.id));
            this.analyticsLogEvent('mod_wiki_view_page', {
                name: onlinePage.title,
                data: { pageid: onlinePage.id },
                url: `/mod/wiki/view.php?page=${onlinePage.id}`,
            });
        }
    }

    /** The page that waited has reached the site. */
    private async showCreatedPage(): Promise<void> {
        // Comes first because logPageView needs the onlinePage that this fetch sets.
        await this.showLoadingAndFetch();
        await this.logPageView();
    }

    /** Shows what was just written: here, or on a screen of its own. */
    private async showEditedPage({ cmId, pageId, pageTitle, ...subwiki }: WikiEditedPageData): Promise<void> {
        if (cmId !== this.module.id) {
            return;
        }

        // Stays on this screen if the page shown was edited, or if the screen had no page at all,
        // as in a new wiki. After "Tides" was written from the page "Moon", the else branch opens
        // "Tides" on its own screen.
        if (pageTitle === this.pageTitle || (!this.onlinePage && !this.offlinePage)) {
            // Data without an id, as for a page that is still waiting, mustn't erase an id already
            // known.
            this.params = { ...this.params, pageId: pageId ?? this.params.pageId, pageTitle };
            await this.showLoadingAndRefresh();
        } else {
            // This page may hold a link to the new one.
            void this.refreshContent(false);
            await this.open({ ...subwiki, pageId, pageTitle });
        }
    }

    private open(params: WikiPageParams, replace = false): Promise<boolean> {
        return openWikiPage({ courseId: this.courseId, cmId: this.module.id }, params, { replace });
    }

    private async openEditor(params: { pageId?: number; pageTitle?: string }): Promise<void> {
        // Checked here for both ways to the form, the edit of a page and the new page.
        if (this.canEdit) {
            await openWikiForm(
                { courseId: this.courseId, cmId: this.module.id },
                { ...this.getSubwikiKey(), ...params },
            );
        }
    }

    private getSubwikiKey(): SubwikiKey {
        // Before anything is loaded, only the wiki's number is known, and the module supplies it.
        return this.currentSubwiki ? toSubwikiKey(this.currentSubwiki) : { wikiId: this.module.instance };
    }
}

/** The title of a page that the site may not have yet. */
const getMarkup = (page: ListedWikiPage): string => ('name' in page ? page.name : CoreTextUtils.escapeHTML(page.title));

/** Of a part on the site, which names it by what all parts of the wiki are. */
function getSubwikiUrl(
    { firstpagetitle, id }: WikiRecord,
    entries: WikiSubwikiListEntry[],
    groupId: number,
    userId: number,
): string {
    // The whole list decides the form of the address, not just the part in question. For group 3
    // and user 5, a wiki with both kinds gives "groupanduser=3-5", one with people only "uid=5",
    // and one with groups only "group=3".
    const hasGroups = entries.some(({ subwiki }) => subwiki.groupid > 0);
    const hasUsers = entries.some(({ subwiki }) => subwiki.userid > 0);
    const part =
        hasGroups && hasUsers ? `groupanduser=${groupId}-${userId}` : hasUsers ? `uid=${userId}` : `group=${groupId}`;

    return `/mod/wiki/view.php?wid=${id}&title=${encodeURIComponent(firstpagetitle)}&${part}`;
}

/** The part that was asked for, or else the one that fits the user best: everybody's, their own, one with pages. */
function findSubwiki(
    entries: WikiSubwikiListEntry[],
    { subwikiId = 0, userId = 0, groupId = 0 }: SubwikiKey,
    ownId: number,
): WikiSubwiki | undefined {
    const subwikis = entries.map(({ subwiki }) => subwiki);
    // An id above 0 is looked up alone. Otherwise the owners decide, with negative numbers read as
    // 0: user 5 and group -1 match the part with userid 5 and groupid 0. If neither owner is
    // given, this is 0 and the fallbacks below apply.
    const asked =
        subwikiId > 0
            ? subwikis.find(({ id }) => id === subwikiId)
            : (userId || groupId) &&
              subwikis.find(
                  ({ userid, groupid }) => userid === Math.max(userId, 0) && groupid === Math.max(groupId, 0),
              );

    // An id that isn't in the list also ends up in these fallbacks. The result is undefined only
    // for an empty list, which fetchContent turns into an error.
    return (
        asked ||
        subwikis.find(({ userid, groupid }) => !userid && !groupid) ||
        subwikis.find(({ userid }) => userid === ownId) ||
        subwikis.find(({ id }) => id > 0) ||
        subwikis[0]
    );
}
