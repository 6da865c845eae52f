import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { readId } from '@core/utils/read-id';
import { WIKI_COMPONENT } from '../component';
import type { WikiNewPageRow } from './database/wiki';
import type {
    ListedWikiPage,
    SubwikiKey,
    WikiEditedPageData,
    WikiPageContents,
    WikiPageForEditing,
    WikiRecord,
    WikiSubwiki,
    WikiSubwikiPage,
} from './types';
import { AddonModWikiOffline } from './wiki-offline';
import { AddonModWikiSync, NEW_PAGES } from './wiki-sync';

interface SubwikiOptions extends ActivityWsOptions {
    groupId?: number;
    userId?: number;
}

/** What a new page belongs to. */
export interface NewWikiPageOptions extends SubwikiKey {
    cmId?: number;
    courseId?: number;
    siteId?: string;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        addon_mod_wiki_page_created: SubwikiKey & { pageId: number; pageTitle: string };
    }
}

/** Reads wikis and their pages, and takes what people write there. */
@Injectable({ providedIn: 'root' })
export class AddonModWikiProvider extends CoreCourseActivityServiceBase<WikiRecord> {
    static readonly COMPONENT = WIKI_COMPONENT;

    /** A page that waited, or was just written, is on the site. */
    static readonly PAGE_CREATED_EVENT = 'addon_mod_wiki_page_created';

    /** By tab and wiki: the path of the first page that was opened there. */
    private readonly firstPages = new Map<string, string>();
    private editedPage?: WikiEditedPageData;

    constructor() {
        super({ modName: 'wiki', component: WIKI_COMPONENT });
    }

    // Reading.

    getWiki(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<WikiRecord> {
        return this.getActivity(courseId, cmId, options);
    }

    async getSubwikis(wikiId: number, options?: ActivityWsOptions): Promise<WikiSubwiki[]> {
        const { subwikis } = await this.read<{ subwikis: WikiSubwiki[] }>(
            'mod_wiki_get_subwikis',
            { wikiid: wikiId },
            { cacheKey: this.getCacheKey('subwikis', wikiId), updateFrequency: CoreSite.FREQUENCY_RARELY },
            options,
        );

        // Some sites send it as a text.
        return subwikis.map(subwiki => ({ ...subwiki, groupid: Number(subwiki.groupid) }));
    }

    async getSubwikiPages(wikiId: number, options: SubwikiOptions = {}): Promise<WikiSubwikiPage[]> {
        const { pages } = await this.readSubwiki<{ pages: WikiSubwikiPage[] }>('pages', wikiId, options, {
            options: { sortby: 'title', sortdirection: 'ASC', includecontent: 0 },
        });

        return pages.map(withPlainTitle);
    }

    async getSubwikiFiles(wikiId: number, options: SubwikiOptions = {}): Promise<RemoteFileInfo[]> {
        return (await this.readSubwiki<{ files: RemoteFileInfo[] }>('files', wikiId, options)).files;
    }

    async getPageContents(pageId: number, options?: ActivityWsOptions): Promise<WikiPageContents> {
        const { page } = await this.read<{ page: WikiPageContents }>(
            'mod_wiki_get_page_contents',
            { pageid: pageId },
            { cacheKey: this.getCacheKey('page', pageId), updateFrequency: CoreSite.FREQUENCY_SOMETIMES },
            options,
        );

        return withPlainTitle(page);
    }

    /** The pages of all subwikis. */
    getWikiPageList(wiki: WikiRecord, options?: ActivityWsOptions): Promise<WikiSubwikiPage[]> {
        return this.readAllSubwikis(wiki, options, place => this.getSubwikiPages(wiki.id, place));
    }

    getWikiFileList(wiki: WikiRecord, options?: ActivityWsOptions): Promise<RemoteFileInfo[]> {
        return this.readAllSubwikis(wiki, options, place => this.getSubwikiFiles(wiki.id, place));
    }

    /** The site's page of that title in the subwiki. By default, as far as the device knows. */
    async findPage(
        { subwikiId = 0, wikiId = 0, userId = 0, groupId = 0 }: SubwikiKey,
        title: string,
        siteId?: string,
        readingStrategy = ReadingStrategy.PREFER_CACHE,
    ): Promise<WikiSubwikiPage | undefined> {
        const options = { readingStrategy, siteId };
        const subwikis = await ignoreErrors(this.getSubwikis(wikiId, options), []);
        // The site may have made it since.
        const subwiki = subwikis.find(({ id, userid, groupid }) =>
            subwikiId > 0
                ? id === subwikiId
                : id > 0 && userid === Math.max(userId, 0) && groupid === Math.max(groupId, 0),
        );
        const pages =
            subwiki &&
            (await ignoreErrors(
                this.getSubwikiPages(wikiId, { ...options, groupId: subwiki.groupid, userId: subwiki.userid }),
            ));

        return pages?.find(page => page.title === title);
    }

    // Writing.

    /**
     * The text of a page, or of one of its sections, as it was written. The site keeps others from changing it for a while.
     *
     * @param lockOnly Renews that, without the text.
     */
    async getPageForEditing(
        pageId: number,
        section?: string,
        lockOnly?: boolean,
        siteId?: string,
    ): Promise<WikiPageForEditing> {
        const site = await CoreSites.getSite(siteId);
        const { pagesection } = await site.write<{ pagesection: WikiPageForEditing }>('mod_wiki_get_page_for_editing', {
            pageid: pageId,
            ...(section && { section }),
            ...(lockOnly && { lockonly: true }),
        });

        return pagesection;
    }

    /** @param files Those that the text shows. */
    async editPage(
        pageId: number,
        content: string,
        section?: string,
        siteId?: string,
        files?: RemoteFileInfo[],
    ): Promise<number> {
        const site = await CoreSites.getSite(siteId);
        const { pageid } = await site.write<{ pageid: number }>('mod_wiki_edit_page', {
            pageid: pageId,
            content,
            ...(section && { section }),
        });
        const id = readId(pageid);
        if (!section) {
            // The connection may end before it is read again.
            await ignoreErrors(
                site.editWsCacheForKey<{ page: WikiPageContents }>(this.getCacheKey('page', id), ({ page }) => {
                    page.cachedcontent = CoreTextUtils.replacePluginfileUrls(content, files);
                }),
            );
        }
        await ignoreErrors(this.invalidatePage(id, site.getId()));

        return id;
    }

    /**
     * @param stored The page as it waits, when that is what was changed.
     * @returns The id that the site has given the page, or -1 when the site gets it later.
     */
    async newPage(
        title: string,
        content: string,
        options: NewWikiPageOptions,
        stored?: WikiNewPageRow,
    ): Promise<number> {
        const { siteId = CoreSites.getCurrentSiteId() } = options;

        // The site says it itself.
        if (!CoreNetwork.isOnline() && (await this.findPage(options, title, siteId))) {
            throw new CoreError(Translate.instant('addon.mod_wiki.pageexists'));
        }

        const row = await AddonModWikiOffline.saveNewPage(title, content, options, stored, siteId);

        return (await AddonModWikiSync.deliverForAnswer(NEW_PAGES, row, siteId))?.newId ?? -1;
    }

    async newPageOnline(title: string, content: string, subwiki: SubwikiKey, siteId?: string): Promise<number> {
        const site = await CoreSites.getSite(siteId);
        const [subwikiid, wikiid, userid, groupid] = [
            subwiki.subwikiId,
            subwiki.wikiId,
            subwiki.userId,
            subwiki.groupId,
        ].map(id => AddonModWikiOffline.convertToPositiveNumber(id));
        const { pageid } = await site.write<{ pageid: number }>('mod_wiki_new_page', {
            title,
            content,
            contentformat: 'html',
            // The site makes a subwiki with its first page.
            ...(subwikiid ? { subwikiid } : wikiid && { wikiid, userid, groupid }),
        });

        return readId(pageid);
    }

    logPageView(pageId: number, wikiId: number, siteId?: string): Promise<void> {
        return CoreCourseLogHelper.log('mod_wiki_view_page', { pageid: pageId }, WIKI_COMPONENT, wikiId, siteId);
    }

    // Forgetting.

    invalidatePage(pageId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getCacheKey('page', pageId), siteId);
    }

    /** What belongs to the wiki as a whole: its parts, and the lists of their pages and files. */
    async invalidateLists(wikiId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await allPromises([
            this.invalidate(this.getCacheKey('subwikis', wikiId), siteId),
            site.invalidateWsCacheForKeyStartingWith(this.getCacheKey('pages', wikiId, '')),
            site.invalidateWsCacheForKeyStartingWith(this.getCacheKey('files', wikiId, '')),
        ]);
    }

    protected override complete(wiki: WikiRecord): WikiRecord {
        return { ...wiki, firstpagetitle: CoreTextUtils.decodeHTMLEntities(wiki.firstpagetitle) };
    }

    protected override invalidateDetails({ id }: WikiRecord, siteId: string): Promise<unknown> {
        return this.invalidateLists(id, siteId);
    }

    // What the pages of a wiki tell each other.

    /** The first page of a wiki that is opened in a tab is the one that the others lead back to. */
    wikiPageOpened(wikiId: number, path: string): void {
        const key = this.getTabKey(wikiId, path);

        if (!this.firstPages.has(key)) {
            this.firstPages.set(key, path);
        }
    }

    wikiPageClosed(wikiId: number, path: string): void {
        const key = this.getTabKey(wikiId, path);

        if (this.firstPages.get(key) === path) {
            this.firstPages.delete(key);
        }
    }

    /** Nothing for that page itself. */
    getFirstWikiPageOpened(wikiId: number, path: string): string | undefined {
        const first = this.firstPages.get(this.getTabKey(wikiId, path));

        return first === path ? undefined : first;
    }

    setEditedPageData(data: WikiEditedPageData): void {
        this.editedPage = data;
    }

    consumeEditedPageData(): WikiEditedPageData | undefined {
        const data = this.editedPage;
        this.editedPage = undefined;

        return data;
    }

    sortPagesByTitle<Page extends ListedWikiPage>(pages: Page[]): Page[] {
        return [...pages].sort((first, second) => first.title.localeCompare(second.title));
    }

    private getTabKey(wikiId: number, path: string): string {
        return `${CoreNavigator.getMainMenuTabFromPath(path)}:${wikiId}`;
    }

    private readSubwiki<Answer>(
        kind: string,
        wikiId: number,
        { groupId, userId = 0, ...options }: SubwikiOptions,
        parameters: object = {},
    ): Promise<Answer> {
        // Without a group, the site wants -1.
        const groupid = groupId || -1;

        return this.read(
            `mod_wiki_get_subwiki_${kind}`,
            { wikiid: wikiId, groupid, userid: userId, ...parameters },
            {
                cacheKey: this.getCacheKey(kind, wikiId, groupid, userId),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
            },
            options,
        );
    }

    private async readAllSubwikis<Item>(
        { coursemodule: cmId, id }: WikiRecord,
        options: ActivityWsOptions = {},
        read: (place: SubwikiOptions) => Promise<Item[]>,
    ): Promise<Item[]> {
        const subwikis = await this.getSubwikis(id, { cmId, ...options });
        const lists = await Promise.all(
            subwikis
                .filter(subwiki => subwiki.id > 0)
                .map(({ groupid: groupId, userid: userId }) => read({ cmId, ...options, groupId, userId })),
        );

        return lists.flat();
    }
}

export const AddonModWiki = makeSingleton(AddonModWikiProvider);

/** Titles name pages, also in links and before the site has them. Sites tell them as markup. */
const withPlainTitle = <Page extends { name: string; title: string }>(page: Page): Page => ({
    ...page,
    name: page.title,
    title: CoreTextUtils.decodeHTMLEntities(page.title),
});
