import { CoreTimeUtils } from '@core/services/utils/time';
import { Injectable } from '@angular/core';
import { storeWork } from '@core/classes/outbox/store-work';
import { inTurn } from '@core/classes/outbox/turns';
import type { CoreSite } from '@core/classes/site/site';
import { CoreFileUploader, type OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import { CoreFile } from '@core/services/file';
import type { FileItem } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import {
    DISCUSSIONS_TABLE,
    type ForumOfflineDiscussionRow,
    type ForumOfflineReplyRow,
    REPLIES_TABLE,
} from './database/offline';

/** What the user has chosen beside the text, under the site's names. */
export interface OfflinePostOptions {
    discussionsubscribe?: boolean;
    discussionpinned?: boolean;

    /** Only the author of the answered post shall see it. */
    private?: boolean;

    /** The files: those that the site has, and how many lie in the row's folder. */
    attachmentsid?: OfflineFilesSummary;

    /** Of a discussion that is started in several groups at once: when the first of them was stored. */
    allGroups?: number;
}

type OfflineRow = ForumOfflineDiscussionRow | ForumOfflineReplyRow;

/** What somebody has written, before it is stored. */
export type UnsentPost<Row extends OfflineRow> = Omit<Row, 'userid' | 'options' | 'timecreated'> & {
    /** In milliseconds. Names the discussion whose place it takes. */
    timecreated?: number;

    /** The author, by default the account's user. */
    userid?: number;
    options?: OfflinePostOptions;
    files?: readonly FileItem[];
};

/** Keeps discussions and replies, with their files, until the site has them. */
@Injectable({ providedIn: 'root' })
export class AddonModForumOfflineProvider {
    /** In all of the groups, or in none. */
    addNewDiscussion(
        { timecreated = CoreTimeUtils.now(), ...discussion }: Omit<UnsentPost<ForumOfflineDiscussionRow>, 'groupid'>,
        groupIds: number[],
        siteId?: string,
    ): Promise<ForumOfflineDiscussionRow[]> {
        const posts = groupIds.map((groupid, index) => ({
            ...discussion,
            groupid,
            timecreated: timecreated + index,
        }));

        return this.store<ForumOfflineDiscussionRow>(DISCUSSIONS_TABLE, posts, siteId);
    }

    /** Takes the place of the user's reply to the same post that still waits. */
    async replyPost(reply: UnsentPost<ForumOfflineReplyRow>, siteId?: string): Promise<ForumOfflineReplyRow> {
        const [row] = await this.store<ForumOfflineReplyRow>(REPLIES_TABLE, [reply], siteId);

        return row;
    }

    getNewDiscussions(forumId: number, siteId?: string): Promise<ForumOfflineDiscussionRow[]> {
        return this.getRows(DISCUSSIONS_TABLE, { forumid: forumId }, siteId);
    }

    getForumReplies(forumId: number, siteId?: string): Promise<ForumOfflineReplyRow[]> {
        return this.getRows(REPLIES_TABLE, { forumid: forumId }, siteId);
    }

    getDiscussionReplies(discussionId: number, siteId?: string): Promise<ForumOfflineReplyRow[]> {
        return this.getRows(REPLIES_TABLE, { discussionid: discussionId }, siteId);
    }

    /** Removes a row, with its files. Resolves with whether it was still there. */
    async delete(row: OfflineRow, siteId?: string): Promise<boolean> {
        const db = await CoreSites.getSiteDb(siteId);
        const isDeleted = (await db.deleteRecords(isReply(row) ? REPLIES_TABLE : DISCUSSIONS_TABLE, row)) > 0;

        if (isDeleted) {
            await this.removeFiles(row, siteId);
        }

        return isDeleted;
    }

    async getFiles(row: OfflineRow, siteId?: string): Promise<FileItem[]> {
        const { attachmentsid } = readOptions(row);

        return attachmentsid
            ? CoreFileUploader.getStoredFilesFromOfflineFilesObject(attachmentsid, getFolder(row, siteId))
            : [];
    }

    async removeFiles(row: OfflineRow, siteId?: string): Promise<void> {
        await ignoreErrors(CoreFile.removeDir(getFolder(row, siteId)));
    }

    private async getRows<Row extends OfflineRow>(table: string, conditions: object, siteId?: string): Promise<Row[]> {
        const site = await CoreSites.getSite(siteId);

        return site.getDb().getRecords<Row>(table, { ...conditions, userid: site.getUserId() });
    }

    private async store<Row extends OfflineRow>(
        table: string,
        posts: UnsentPost<Row>[],
        siteId?: string,
    ): Promise<Row[]> {
        const site = await CoreSites.getSite(siteId);

        return inTurn(site.getId(), table, async () => {
            const rows = await Promise.all(posts.map(post => this.prepare<Row>(post, site)));
            await storeWork(site, table, rows);

            return rows;
        });
    }

    /** Stores the files of a row. */
    private async prepare<Row extends OfflineRow>(
        { files = [], options = {}, timecreated = CoreTimeUtils.now(), userid, ...post }: UnsentPost<Row>,
        site: CoreSite,
    ): Promise<Row> {
        const row = { ...post, userid: userid ?? site.getUserId(), timecreated } as unknown as Row;
        if (!files.length) {
            // What was stored before may have had some.
            await this.removeFiles(row, site.getId());
        }
        const attachmentsid = await CoreFileUploader.storeFilesToUpload(getFolder(row, site.getId()), files);

        row.options = JSON.stringify(
            attachmentsid.online.length || attachmentsid.offline ? { ...options, attachmentsid } : options,
        );

        return row;
    }
}

export const AddonModForumOffline = makeSingleton(AddonModForumOfflineProvider);

export function readOptions({ options }: Pick<OfflineRow, 'options'>): OfflinePostOptions {
    return CoreTextUtils.parseJSON<OfflinePostOptions>(options, {});
}

/** Joins the discussions that wait as one, because somebody starts them in all groups at once. */
export function joinGroups<Row extends ForumOfflineDiscussionRow>(rows: Row[]): Row[][] {
    const discussions = new Map<number, Row[]>();

    for (const row of [...rows].sort((a, b) => a.timecreated - b.timecreated)) {
        const id = readOptions(row).allGroups ?? row.timecreated;
        discussions.set(id, [...(discussions.get(id) ?? []), row]);
    }

    return [...discussions.values()];
}

function isReply(row: OfflineRow): row is ForumOfflineReplyRow {
    return 'postid' in row;
}

/** Below the folder of what waits. */
export function getFilesFolder(row: OfflineRow): string {
    const name = isReply(row) ? `reply_${row.postid}_${row.userid}` : `newdisc_${row.timecreated}`;

    return `offlineforum/${row.forumid}/${name}`;
}

function getFolder(row: OfflineRow, siteId = CoreSites.getCurrentSiteId()): string {
    return `${CoreFile.getUnsentFolder(siteId)}/${getFilesFolder(row)}`;
}
