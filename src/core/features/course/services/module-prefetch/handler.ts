import type { DelegateHandler } from '@core/classes/delegate';
import type { RemoteFileInfo } from '@core/services/file-helper';
import type { DownloadSizeInfo } from '@core/services/plugin-file-delegate';
import type { CourseModuleRecord } from '../types';

/** What changed in a module on the site since it was downloaded. */
export interface ModuleUpdatesEntry {
    /** Course module id. */
    id: number;
    contextlevel: string;

    /** The download that the site was asked about, in seconds. */
    since?: number;

    /** By kind, such as "configuration" or "contentfiles". */
    updates: { name: string; timeupdated?: number; itemids?: number[] }[];
}

/** Makes the activities of one type available without a connection. Most extend one of the bases in `classes`. */
export interface ActivityDownloadHandler extends DelegateHandler {
    /** The site's name of the type, such as "forum". */
    modName: string;

    /** Under which the type's files, stored answers and download statuses are kept. */
    component: string;

    /** The kinds of update that make a downloaded module outdated. Without it, any kind does. */
    updatesNames?: RegExp;

    /** Leaves the modules out where a section's status only chooses a button. */
    skipListStatus?: boolean;

    isDownloadable?(module: CourseModuleRecord, courseId: number): boolean | Promise<boolean>;

    /**
     * Whether the download of a section or course leaves the module out, because its user has to be asked something first. They
     * are told its name.
     */
    needsOwnDownload?(module: CourseModuleRecord, courseId: number): Promise<boolean>;

    /** Whether the site can tell that the module has changed. */
    canUseCheckUpdates?(module: CourseModuleRecord, courseId: number): boolean | Promise<boolean>;

    /** Takes the place of `updatesNames`. */
    hasUpdates?(
        module: CourseModuleRecord,
        courseId: number,
        moduleUpdates?: ModuleUpdatesEntry | false,
    ): boolean | Promise<boolean>;

    /** Has the last word on a status before it is shown. */
    determineStatus?(module: CourseModuleRecord, status: string, canCheck: boolean): string;

    /**
     * Downloads all that the module needs without a connection.
     *
     * @param single Whether the module is downloaded by itself, and not with its section or course.
     * @param dirPath Folder inside the site's pool of files.
     */
    prefetch(module: CourseModuleRecord, courseId: number, single?: boolean, dirPath?: string): Promise<void>;

    /** Downloads what is needed to open the module now. */
    download(module: CourseModuleRecord, courseId: number, dirPath?: string): Promise<void>;

    isDownloading?(id: number, siteId?: string): boolean;

    /** Settles with the module's download that is under way. */
    getOngoingDownload?(id: number, siteId?: string): Promise<unknown>;

    /** Whether a download also stores data of the site, whose size nobody knows beforehand. */
    readonly hasData?: boolean;

    /** What is still missing on the device; size -1 when it can't be told. */
    getDownloadSize(module: CourseModuleRecord, courseId: number, single?: boolean): Promise<DownloadSizeInfo>;

    /** Bytes on the device. */
    getDownloadedSize?(module: CourseModuleRecord, courseId: number): number | Promise<number>;
    getFiles?(module: CourseModuleRecord, courseId: number): RemoteFileInfo[] | Promise<RemoteFileInfo[]>;

    /** Fills in the module's `contents`. */
    loadContents?(module: CourseModuleRecord, courseId: number): Promise<void>;

    /** Sends what the user did in the module without a connection. */
    sync?(module: CourseModuleRecord, courseId: number, siteId?: string): Promise<unknown>;

    /** Has the module's data read again from the site. Its files stay. */
    invalidateModule?(module: CourseModuleRecord, courseId: number): Promise<void>;

    /** Has everything read again, before a download that refreshes the module. */
    invalidateContent(moduleId: number, courseId: number): Promise<void>;
    removeFiles?(module: CourseModuleRecord, courseId: number): Promise<void>;
}
