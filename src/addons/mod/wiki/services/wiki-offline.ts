import { Injectable } from '@angular/core';
import { sortOut } from '@core/classes/outbox/rows';
import { storeWork } from '@core/classes/outbox/store-work';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { makeSingleton } from '@core/singletons/singletons';
import { promiseWorks } from '@core/utils/promises';
import { NEW_PAGES_TABLE_NAME, type WikiNewPageRow } from './database/wiki';
import type { SubwikiKey, WikiSubwiki } from './types';

/** Keeps new pages until the site has them. */
@Injectable({ providedIn: 'root' })
export class AddonModWikiOfflineProvider {
    /** Ids that the site doesn't know yet come as 0, as nothing or below 0. */
    convertToPositiveNumber(value: unknown): number {
        const number = Number(value);

        return number > 0 ? number : 0;
    }

    /**
     * Takes the place of a page with the same title.
     *
     * @param stored What it was before: it may have had another title.
     */
    async saveNewPage(
        title: string,
        content: string,
        subwiki: SubwikiKey & { courseId?: number },
        stored?: WikiNewPageRow,
        siteId?: string,
    ): Promise<WikiNewPageRow> {
        const now = CoreTimeUtils.now();
        const row = {
            ...this.getKey(subwiki),
            title,
            cachedcontent: content,
            contentformat: 'html',
            courseid: subwiki.courseId ?? null,
            timecreated: now,
            timemodified: now,
            caneditpage: 1,
        };
        await storeWork(await CoreSites.getSite(siteId), NEW_PAGES_TABLE_NAME, [row], stored);

        return row;
    }

    async getNewPage(title: string, subwiki: SubwikiKey, siteId?: string): Promise<WikiNewPageRow | undefined> {
        return (await this.getSubwikiNewPages(subwiki, siteId)).find(page => page.title === title);
    }

    async getSubwikiNewPages(subwiki: SubwikiKey, siteId?: string): Promise<WikiNewPageRow[]> {
        const db = await CoreSites.getSiteDb(siteId);
        const { wikiid, ...key } = this.getKey(subwiki);
        const pages = await db.getRecords<WikiNewPageRow>(NEW_PAGES_TABLE_NAME, { wikiid });

        // The site makes a subwiki with its first page. Those that were written before belong to it as well.
        return pages.filter(({ subwikiid, userid, groupid }) =>
            subwikiid ? subwikiid === key.subwikiid : userid === key.userid && groupid === key.groupid,
        );
    }

    /** Whether pages of these subwikis wait to be sent. */
    async subwikisHaveOfflineData(subwikis: WikiSubwiki[], siteId?: string): Promise<boolean> {
        const hasPages = async (subwiki: WikiSubwiki): Promise<boolean> => {
            const pages = await this.getSubwikiNewPages(toSubwikiKey(subwiki), siteId);
            const { waiting } = await sortOut(await CoreSites.getSiteDb(siteId), NEW_PAGES_TABLE_NAME, pages);

            return waiting.length > 0;
        };
        const all = Promise.all(subwikis.map(hasPages));

        return (await promiseWorks(all)) && (await all).includes(true);
    }

    private getKey({
        subwikiId,
        wikiId,
        userId,
        groupId,
    }: SubwikiKey): Pick<WikiNewPageRow, 'groupid' | 'subwikiid' | 'userid' | 'wikiid'> {
        return {
            wikiid: this.convertToPositiveNumber(wikiId),
            subwikiid: this.convertToPositiveNumber(subwikiId),
            userid: this.convertToPositiveNumber(userId),
            groupid: this.convertToPositiveNumber(groupId),
        };
    }
}

export const AddonModWikiOffline = makeSingleton(AddonModWikiOfflineProvider);

/** Where a page that waits belongs. */
export const getSubwikiOfPage = ({ subwikiid, ...row }: WikiNewPageRow): SubwikiKey =>
    toSubwikiKey({ id: subwikiid, ...row });

export const toSubwikiKey = ({
    id,
    wikiid,
    userid,
    groupid,
}: Pick<WikiSubwiki, 'groupid' | 'id' | 'userid' | 'wikiid'>): SubwikiKey => ({
    subwikiId: id,
    wikiId: wikiid,
    userId: userid,
    groupId: groupid,
});
