import type { ActivityInstance } from '@core/features/course/classes/activity-service';
import type { TagItem } from '@core/features/tag/services/types';
import type { WikiNewPageRow } from './database/wiki';

export interface WikiRecord extends ActivityInstance {
    firstpagetitle: string;
    wikimode?: string;
}

/** What names a subwiki: its id, or where the site hasn't made it yet, whose it will be. */
export interface SubwikiKey {
    /** 0 or less where the site doesn't have it yet. */
    subwikiId?: number;
    wikiId?: number;
    userId?: number;
    groupId?: number;
}

/** The pages that some people of a wiki write together. */
export interface WikiSubwiki {
    /** 0 or less where the site hasn't made it yet: it does with the first page. */
    id: number;
    wikiid: number;
    groupid: number;
    userid: number;
    canedit: boolean;
}

export interface WikiSubwikiPage {
    id: number;
    subwikiid: number;
    title: string;

    /** The title as markup. */
    name: string;

    /** Seconds since 1970. */
    timemodified: number;
    firstpage?: boolean;

    /** In bytes. */
    contentsize?: number;
}

export interface WikiPageContents {
    id: number;
    wikiid: number;
    subwikiid: number;
    groupid: number;
    userid: number;
    title: string;

    /** The title as markup. */
    name: string;

    /** Markup. */
    cachedcontent: string;
    caneditpage: number | boolean;
    version?: number;
    tags?: TagItem[];
}

export interface WikiPageForEditing {
    /** As it was written. */
    content?: string;
    contentformat?: string;
    version: string;
}

/** A page of the site, or one that waits to be sent. */
export type ListedWikiPage = WikiSubwikiPage | WikiNewPageRow;

/** What people choose from where a wiki has several parts. */
export interface WikiSubwikiListEntry {
    name: string;
    subwiki: WikiSubwiki;
}

/** The page that was just written, for the screen that comes back. */
export interface WikiEditedPageData extends SubwikiKey {
    cmId: number;
    pageId?: number;
    pageTitle: string;
}
