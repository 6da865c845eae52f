import type { TableQueryConditions } from '@core/classes/database/database-table';
import { SQLiteDB } from '@core/classes/sqlitedb';
import { CoreConstants } from '@core/constants';
import { FileErrorCode } from '@core/native/file-system';
import { FILE_IS_UNKNOWN, type FilepoolFileRow, type FilepoolLinkRow } from '@core/services/database/filepool';
import { CoreFile } from '@core/services/file';
import { CorePluginFileDelegate } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { arrayToObjectMultiple } from '@core/utils/lists';
import { FileActionKind, notifyFileAction, notifyFileActionToComponents } from './events';
import type { FilepoolLinks } from './links';
import type { FilepoolPackages } from './packages';
import type { FilepoolPaths } from './paths';
import type { FilepoolTables } from './tables';

/** Takes files out of the pool, or marks them so that they are downloaded again. */
export class FilepoolRemoval {
    constructor(
        private readonly tables: FilepoolTables,
        private readonly paths: FilepoolPaths,
        private readonly links: FilepoolLinks,
        private readonly packages: FilepoolPackages,
    ) {}

    async removeFileById(siteId: string, fileId: string): Promise<void> {
        const row = await this.paths.findFile(siteId, fileId);
        const path = row?.path || (await this.paths.getFilePath(siteId, fileId, row?.extension ?? ''));
        const links = await this.links.getFileLinks(siteId, fileId);

        await Promise.all([
            this.tables.filesTables[siteId].delete({ fileId }),
            this.tables.linksTables[siteId].delete({ fileId }),
            CoreFile.isAvailable() ? removeStoredFile(path) : undefined,
        ]);

        notifyFileAction(siteId, { fileId, action: FileActionKind.DELETED }, links);

        if (row?.url) {
            await CorePluginFileDelegate.fileDeleted(row.url, path, siteId).catch(() => undefined);
        }
    }

    async removeFileByUrl(siteId: string, fileUrl: string): Promise<void> {
        await this.removeFileById(siteId, await this.paths.getFileId(siteId, fileUrl));
    }

    async removeFilesByComponent(siteId: string, component: string, componentId?: string | number): Promise<void> {
        const links = await this.links.getComponentFiles(siteId, component, componentId);
        await Promise.all(
            links.map(link =>
                // In turn: of two that are removed at once, the last one takes the file with it.
                this.tables.changeFile(siteId, link.fileId, () => this.removeFileOfComponent(siteId, link)),
            ),
        );
    }

    /** What is downloaded stays whole: a file that others need too remains for them. */
    private async removeFileOfComponent(siteId: string, link: FilepoolLinkRow): Promise<void> {
        const { fileId, component, componentId } = link;
        const links = await this.links.getFileLinks(siteId, fileId);
        const others = links.filter(other => other.component !== component || other.componentId !== componentId);
        const statuses = await Promise.all(
            others.map(other => this.packages.getPackageStatus(siteId, other.component, other.componentId)),
        );
        if (statuses.every(status => status === CoreConstants.NOT_DOWNLOADED)) {
            return this.removeFileById(siteId, fileId);
        }

        await this.links.removeFileLink(siteId, link);
        notifyFileActionToComponents(siteId, { fileId, action: FileActionKind.DELETED }, [link]);
    }

    /** Forgets every file of an account whose folder is deleted. */
    async clearFilepool(siteId: string): Promise<void> {
        const files = await this.tables.filesTables[siteId].getMany();
        const links = await this.tables.linksTables[siteId].getMany();
        await Promise.all([this.tables.filesTables[siteId].delete(), this.tables.linksTables[siteId].delete()]);

        const linksOfFiles = arrayToObjectMultiple(links, 'fileId');
        for (const { fileId } of files) {
            notifyFileAction(siteId, { fileId, action: FileActionKind.DELETED }, linksOfFiles[fileId] ?? []);
        }
    }

    /** Unless told otherwise only the files whose version the site doesn't tell. */
    async invalidateAllFiles(siteId: string, onlyUnknown = true): Promise<void> {
        const table = this.tables.filesTables[siteId];
        await (onlyUnknown ? table.updateWhere({ stale: 1 }, FILE_IS_UNKNOWN) : table.update({ stale: 1 }));
    }

    async invalidateFileByUrl(siteId: string, fileUrl: string): Promise<void> {
        const fileId = await this.paths.getFileId(siteId, fileUrl);
        await this.tables.filesTables[siteId].update({ stale: 1 }, { fileId });
    }

    async invalidateFilesByComponent(
        siteId: string | undefined,
        component: string,
        componentId?: string | number,
        onlyUnknown = true,
    ): Promise<void> {
        const usedSiteId = siteId ?? CoreSites.getCurrentSiteId();
        const links = await this.links.getComponentFiles(usedSiteId, component, componentId);
        if (!links.length) {
            return;
        }

        const fileIds = links.map(({ fileId }) => fileId);
        const idSet = new Set(fileIds);
        const { sql, params } = SQLiteDB.getInOrEqual(fileIds);
        const conditions: TableQueryConditions<FilepoolFileRow> = {
            sql: `fileId ${sql}${onlyUnknown ? ` AND (${FILE_IS_UNKNOWN.sql})` : ''}`,
            sqlParams: params,
            js: row => idSet.has(row.fileId) && (!onlyUnknown || FILE_IS_UNKNOWN.js(row)),
        };
        await this.tables.filesTables[usedSiteId].updateWhere({ stale: 1 }, conditions);
    }
}

async function removeStoredFile(path: string): Promise<void> {
    try {
        await CoreFile.removeFile(path);
    } catch (error) {
        if ((error as { code?: number })?.code !== FileErrorCode.NOT_FOUND) {
            throw error;
        }
    }
}
