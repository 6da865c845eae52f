import type { FileComponentLink } from '@core/services/database/filepool';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { fixComponentId } from './file-ids';

/** What happened to a file of the pool. */
export enum FileActionKind {
    DOWNLOADING = 'downloading',
    /** A download ended, well or not. */
    DOWNLOAD = 'download',
    DELETED = 'deleted',
    OUTDATED = 'outdated',
}

export interface FileActionEventData {
    fileId: string;
    action: FileActionKind;

    /** Only for a download that ended. */
    success?: boolean;
}

export type ComponentFileActionEventData = FileActionEventData & FileComponentLink;

export function getFileEventName(siteId: string, fileId: string): string {
    return `CoreFilepoolFile:${siteId}:${fileId}`;
}

export function isFileEventDownloadedOrDeleted({ action, success }: { action: string; success?: boolean }): boolean {
    return action === FileActionKind.DELETED || (action === FileActionKind.DOWNLOAD && !!success);
}

/**
 * Tells those who show the file, then the components that use it. Listeners read the new state, so store it first. What they
 * show is drawn again, though files come without redrawing anything.
 */
export function notifyFileAction(siteId: string, data: FileActionEventData, links: FileComponentLink[]): void {
    NgZone.run(() => {
        CoreEvents.trigger(getFileEventName(siteId, data.fileId), data);
        notifyFileActionToComponents(siteId, data, links);
    });
}

export function notifyFileActionToComponents(
    siteId: string,
    data: FileActionEventData,
    links: FileComponentLink[],
): void {
    for (const { component, componentId } of links) {
        CoreEvents.trigger(
            CoreEvents.COMPONENT_FILE_ACTION,
            { component, componentId: fixComponentId(componentId), ...data },
            siteId,
        );
    }
}
