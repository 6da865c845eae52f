import type { CourseModuleRecord } from '../services/types';
import { CoreCourseActivityPrefetchHandlerBase } from './activity-prefetch-handler';
import type { CoreCourseActivityServiceBase } from './activity-service';
import type { CoreCourseActivitySyncBaseProvider } from './activity-sync';

export interface ActivityDownloads {
    /** Under which the type's files, stored answers and download statuses are kept. */
    component: string;

    /** The kinds of update that make a download outdated. */
    updatesNames: RegExp;

    /** It reads in `readDetails` what is needed without a connection. */
    loadService(): Promise<CoreCourseActivityServiceBase>;
}

interface DownloadedType {
    name: string;
    modName: string;

    /** Sends the user's answers. */
    loadSync?(): Promise<CoreCourseActivitySyncBaseProvider>;
}

/** Downloads activities of which the type's service knows all. */
export class CoreActivityDownloadHandler extends CoreCourseActivityPrefetchHandlerBase {
    constructor(
        private readonly type: DownloadedType,
        private readonly downloads: ActivityDownloads,
    ) {
        super();
        this.name = type.name;
        this.modName = type.modName;
        this.component = downloads.component;
        this.updatesNames = downloads.updatesNames;
    }

    async sync(module: CourseModuleRecord, _courseId: number, siteId?: string): Promise<unknown> {
        const sender = await this.type.loadSync?.();

        return sender?.syncItem(sender.getOwnWork(module).syncId, siteId);
    }

    protected override loadService(): Promise<CoreCourseActivityServiceBase> {
        return this.downloads.loadService();
    }
}
