import type { RemoteFileInfo } from '@core/services/file-helper';
import type { BlogFilterName, BlogPublishState } from '@core/site-protocol/blog';
import type { TagItem } from '@core/site-protocol/tag';

/** Which entries to show: all of the site unless something is given. */
export type BlogEntriesFilter = Partial<Record<BlogFilterName, number>>;

export interface BlogEntry {
    id: number;
    module: string;
    userid: number;
    courseid: number;
    subject: string;

    /** HTML. */
    summary: string;
    publishstate: BlogPublishState;

    /** Seconds. */
    created: number;
    lastmodified: number;
    uniquehash?: string;
    attachmentfiles?: RemoteFileInfo[];
    tags?: TagItem[];
}

export interface BlogEntriesAnswer {
    entries: BlogEntry[];

    /** Of all pages. */
    totalentries: number;
}
