/*
 * Keeps the rows that tie file ids to components, in one table per site, and finds a component's
 * files and their total size through them. Component ids pass through storedComponentId on the way
 * into a row or a condition and through withFixedId on the way out, so different forms of one id
 * meet the same rows. The way to a component's files leads from its links to the pool's file
 * records, and from there to the files on the device.
 */
import { CoreError } from '@core/classes/errors/error';
import type { FileComponentLink, FilepoolFileRow, FilepoolLinkRow } from '@core/services/database/filepool';
import { CoreFile } from '@core/services/file';
import { CoreSites } from '@core/services/sites';
import { fixComponentId } from './file-ids';
import type { FilepoolPaths } from './paths';
import type { FilepoolTables } from './tables';

/** Which components use which files. */
export class FilepoolLinks {
    constructor(
        private readonly tables: FilepoolTables,
        private readonly paths: FilepoolPaths,
    ) {}

    async addFileLink(siteId: string, fileId: string, component: string, componentId?: string | number): Promise<void> {
        if (!component) {
            throw new CoreError('Cannot add link because component is invalid.');
        }

        await this.tables.linksTables[siteId].insert({
            fileId,
            component,
            componentId: storedComponentId(componentId),
        });
    }

    async addFileLinkByUrl(
        siteId: string,
        fileUrl: string,
        component: string,
        componentId?: string | number,
    ): Promise<void> {
        await this.addFileLink(siteId, await this.paths.getFileId(siteId, fileUrl), component, componentId);
    }

    async addFileLinks(siteId: string, fileId: string, links: FileComponentLink[]): Promise<void> {
        // One link without a component rejects the whole call, though the inserts of the others
        // may already have begun.
        await Promise.all(
            links.map(({ component, componentId }) => this.addFileLink(siteId, fileId, component, componentId)),
        );
    }

    async removeFileLink(siteId: string, { fileId, component, componentId }: FilepoolLinkRow): Promise<void> {
        // Takes rows as the getters return them: an id that was read as 0 turns back into the
        // empty text that is stored.
        await this.tables.linksTables[siteId].delete({
            fileId,
            component,
            componentId: storedComponentId(componentId),
        });
    }

    async getFileLinks(siteId: string, fileId: string): Promise<FilepoolLinkRow[]> {
        return (await this.tables.linksTables[siteId].getMany({ fileId })).map(withFixedId);
    }

    async getComponentFiles(
        siteId: string | undefined,
        component: string,
        componentId?: string | number,
    ): Promise<FilepoolLinkRow[]> {
        // Without a component id this finds the links that were made without one, not all links of
        // the component.
        const links = await this.tables.linksTables[siteId ?? CoreSites.getCurrentSiteId()].getMany({
            component,
            componentId: storedComponentId(componentId),
        });

        return links.map(withFixedId);
    }

    async componentHasFiles(siteId: string, component: string, componentId?: string | number): Promise<void> {
        const conditions = { component, componentId: storedComponentId(componentId) };
        // The answer is in the outcome: the promise resolves if there are files and rejects if
        // there are none.
        if (!(await this.tables.linksTables[siteId].hasAny(conditions))) {
            throw new CoreError("Component doesn't have files");
        }
    }

    async getFilesByComponent(
        siteId: string,
        component: string,
        componentId?: string | number,
    ): Promise<FilepoolFileRow[]> {
        const links = await this.getComponentFiles(siteId, component, componentId);
        const files = await Promise.all(links.map(({ fileId }) => this.paths.findFile(siteId, fileId)));

        // A link can name a file that has no record in the pool; such links are dropped.
        return files.filter(file => !!file);
    }

    async getFilesSizeByComponent(siteId: string, component: string, componentId?: string | number): Promise<number> {
        const files = await this.getFilesByComponent(siteId, component, componentId);
        // A file whose size cannot be read counts as 0, so sizes of 10, unreadable and 5 give 15.
        const sizes = await Promise.all(files.map(({ path }) => CoreFile.getFileSize(path).catch(() => 0)));

        return sizes.reduce((sum, size) => sum + size, 0);
    }
}

/** The link of a request, when it was made for a component. */
export function createComponentLinks(component?: string, componentId?: string | number): FileComponentLink[] {
    // An empty list spares addFileLinks the error that addFileLink throws for an empty component.
    return component ? [{ component, componentId: fixComponentId(componentId) }] : [];
}

/** Ids are kept as texts; 0 has always been kept as an empty one. */
function storedComponentId(componentId?: string | number): string {
    // 7 becomes "7" and 0 becomes "", while a missing id is fixed to -1 and kept as "-1".
    return String(fixComponentId(componentId) || '');
}

function withFixedId(link: FilepoolLinkRow): FilepoolLinkRow {
    // The empty text is turned into 0 here, before fixComponentId could take it for something
    // else.
    return { ...link, componentId: link.componentId === '' ? 0 : fixComponentId(link.componentId) };
}
