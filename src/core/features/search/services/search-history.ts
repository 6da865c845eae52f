import { Injectable } from '@angular/core';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { SEARCH_HISTORY_TABLE_NAME, type SearchHistoryRow } from './database/search-history';

/** Remembers what the user of an account has searched for, apart for each search box. */
@Injectable({ providedIn: 'root' })
export class CoreSearchHistoryProvider {
    /** Texts kept for one search box. */
    static readonly HISTORY_LIMIT = 10;

    /** The latest first. */
    async getSearchHistory(searchArea: string, siteId?: string): Promise<SearchHistoryRow[]> {
        const site = await CoreSites.getSite(siteId);

        return site
            .getDb()
            .getRecords<SearchHistoryRow>(
                SEARCH_HISTORY_TABLE_NAME,
                { searcharea: searchArea },
                'lastused DESC, rowid DESC',
            );
    }

    /** Counts a search, and forgets the oldest ones when there are too many. */
    async insertOrUpdateSearchText(searchArea: string, text: string, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.getDb().executeBatch([
            [
                `INSERT INTO ${SEARCH_HISTORY_TABLE_NAME} (searcharea, lastused, times, searchedtext)
                    VALUES (?, ?, 1, ?)
                    ON CONFLICT (searcharea, searchedtext)
                    DO UPDATE SET lastused = excluded.lastused, times = times + 1`,
                [searchArea, site.clock.now(), text],
            ],
            [
                `DELETE FROM ${SEARCH_HISTORY_TABLE_NAME} WHERE searcharea = ? AND rowid NOT IN (
                    SELECT rowid FROM ${SEARCH_HISTORY_TABLE_NAME} WHERE searcharea = ?
                    ORDER BY lastused DESC, rowid DESC LIMIT ?)`,
                [searchArea, searchArea, CoreSearchHistoryProvider.HISTORY_LIMIT],
            ],
        ]);
    }
}

export const CoreSearchHistory = makeSingleton(CoreSearchHistoryProvider);
