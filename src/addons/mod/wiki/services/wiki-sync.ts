import { Injectable } from '@angular/core';
import type { Outbox, SyncResult } from '@core/classes/outbox/outbox';
import { hasSameWords } from '@core/classes/outbox/same-text';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import { CoreGroups } from '@core/services/groups';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { ignoreRefusal } from '@core/utils/site-refusals';
import { WIKI_COMPONENT } from '../component';
import { NEW_PAGES_TABLE_NAME, type WikiNewPageRow } from './database/wiki';
import type { SubwikiKey, WikiSubwikiPage } from './types';
import { AddonModWiki, AddonModWikiProvider } from './wiki';
import { AddonModWikiOffline, getSubwikiOfPage, toSubwikiKey } from './wiki-offline';

export interface WikiSyncResult extends SyncResult {
    /** Of the page that was sent last. */
    newId?: number;
}

export const NEW_PAGES: Outbox<WikiNewPageRow, WikiSyncResult> = {
    table: NEW_PAGES_TABLE_NAME,
    // The first page makes the subwiki: side by side, two would make two.
    isOrdered: true,
    getItem: row => ({
        syncId: AddonModWikiSync.getSubwikiBlockId(getSubwikiOfPage(row)),
        blockId: AddonModWikiSync.getPageBlockId(getSubwikiOfPage(row), row.title),
        instanceId: row.wikiid,
        name: row.title,
        text: `<h3>${CoreTextUtils.escapeHTML(row.title)}</h3>${row.cachedcontent}`,
        page: `edit?${new URLSearchParams({
            pageTitle: row.title,
            subwikiId: String(row.subwikiid),
            wikiId: String(row.wikiid),
            userId: String(row.userid),
            groupId: String(row.groupid),
        })}`,
        courseId: row.courseid ?? undefined,
        event: { wikiId: row.wikiid, subwikiId: row.subwikiid, userId: row.userid, groupId: row.groupid },
    }),

    async send(row, siteId) {
        const newId = await AddonModWiki.newPageOnline(row.title, row.cachedcontent, getSubwikiOfPage(row), siteId);
        // The row stays until the device has the page in its place: the connection may end now.
        await ignoreRefusal(
            Promise.all([
                readPagesBeside(row, siteId),
                AddonModWiki.getPageContents(newId, { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId }),
            ]),
        );

        return { newId };
    },

    /** Titles are unique: what has the title and the text is the page. */
    async isOnSite(row, siteId) {
        const { title, cachedcontent } = row;
        const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const page = (await readPagesBeside(row, siteId)).find(found => found.title === title);
        if (!page) {
            return undefined;
        }

        const [shown, written] = await Promise.all([
            AddonModWiki.getPageContents(page.id, options),
            // Others may be changing it.
            ignoreRefusal(AddonModWiki.getPageForEditing(page.id, undefined, false, siteId)),
        ]);

        // What is shown has links and headings that the site has made.
        return hasSameWords(written?.content ?? shown.cachedcontent, cachedcontent) ? page.id : undefined;
    },

    isVersionOf: (row, earlier) =>
        row.title === earlier.title &&
        AddonModWikiSync.getSubwikiBlockId(getSubwikiOfPage(row)) ===
            AddonModWikiSync.getSubwikiBlockId(getSubwikiOfPage(earlier)),

    async change({ cachedcontent }, siteId, id) {
        await AddonModWiki.editPage(id, cachedcontent, undefined, siteId);
    },

    async whenSent(row, siteId, pageId = 0) {
        await ignoreErrors(AddonModWiki.invalidateLists(row.wikiid, siteId));
        CoreEvents.trigger(
            AddonModWikiProvider.PAGE_CREATED_EVENT,
            { pageId, pageTitle: row.title, ...getSubwikiOfPage(row) },
            siteId,
        );
    },
};

/** Sends the pages that people have written in wikis. */
@Injectable({ providedIn: 'root' })
export class AddonModWikiSyncProvider extends CoreCourseActivitySyncBaseProvider<WikiSyncResult> {
    static readonly AUTO_SYNCED = 'addon_mod_wiki_autom_synced';

    override readonly syncedEvent = AddonModWikiSyncProvider.AUTO_SYNCED;
    protected override readonly componentTranslatableString = 'wiki';
    protected override readonly blockedComponent = WIKI_COMPONENT;
    protected override readonly outboxes = [NEW_PAGES];

    constructor() {
        super('AddonModWikiSyncProvider');
    }

    /** Names a subwiki: by its id, or where the site hasn't made it yet by whose it will be. */
    getSubwikiBlockId({ subwikiId, wikiId, userId, groupId }: SubwikiKey): string {
        const [id, ...others] = [subwikiId, wikiId, userId, groupId].map(value =>
            AddonModWikiOffline.convertToPositiveNumber(value),
        );

        return id ? String(id) : others.join(':');
    }

    /** Its form blocks this id while a page that waits is changed: others of the subwiki are sent meanwhile. */
    getPageBlockId(subwiki: SubwikiKey, title: string): string {
        return `page#${this.getSubwikiBlockId(subwiki)}#${title}`;
    }

    /** Sends all that waits of a wiki. */
    async syncWiki(wikiId: number, cmId?: number, siteId = CoreSites.getCurrentSiteId()): Promise<WikiSyncResult> {
        await ignoreErrors(CoreCourseLogHelper.syncActivity(WIKI_COMPONENT, wikiId, siteId));

        const subwikis = await AddonModWiki.getSubwikis(wikiId, { cmId, siteId });
        const results = await Promise.all(
            subwikis.map(subwiki => this.syncItem(this.getSubwikiBlockId(toSubwikiKey(subwiki)), siteId)),
        );
        const updated = results.some(result => result.updated);
        if (updated && cmId) {
            await ignoreErrors(CoreGroups.invalidateActivityGroupInfo(cmId, undefined, siteId));
        }

        return { updated, warnings: results.flatMap(({ warnings }) => warnings) };
    }
}

export const AddonModWikiSync = makeSingleton(AddonModWikiSyncProvider);

/** The site's pages of the subwiki that a new one belongs to. */
async function readPagesBeside(
    { subwikiid, wikiid, groupid: groupId, userid: userId }: WikiNewPageRow,
    siteId: string,
): Promise<WikiSubwikiPage[]> {
    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
    const [pages] = await Promise.all([
        AddonModWiki.getSubwikiPages(wikiid, { ...options, groupId, userId }),
        // The site may just have made it, with its first page.
        subwikiid > 0 ? undefined : AddonModWiki.getSubwikis(wikiid, options),
    ]);

    return pages;
}
