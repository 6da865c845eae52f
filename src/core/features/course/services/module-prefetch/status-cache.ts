import { CoreCache } from '@core/classes/cache';
import { CoreFilepool } from '@core/services/filepool';
import type { DownloadSizeInfo } from '@core/services/plugin-file-delegate';
import { CoreEvents } from '@core/singletons/events';

interface CachedValues {
    status: string;
    downloadable: boolean;
    downloadSize: DownloadSizeInfo;
    downloadedSize: number;

    /** Where the module was last seen. */
    courseId: number;
    sectionId: number;
}

/** A module as its files and statuses know it: the component of its download handler, and its id. */
export interface ModulePackage {
    component: string;
    componentId: string | number;
}

/** What was found out about the downloads of one account's modules in the last five minutes. */
export class ModuleStatusCache {
    private readonly cache = new CoreCache();

    constructor(private readonly siteId: string) {}

    /** @param ignoreAge Gives the last known value, however old it is. */
    get<Name extends keyof CachedValues>(
        modulePackage: ModulePackage,
        name: Name,
        ignoreAge = false,
    ): CachedValues[Name] | undefined {
        return this.cache.getValue<CachedValues[Name]>(getId(modulePackage), name, ignoreAge);
    }

    set<Name extends keyof CachedValues>(
        modulePackage: ModulePackage,
        name: Name,
        value: CachedValues[Name],
    ): CachedValues[Name] {
        return this.cache.setValue(getId(modulePackage), name, value);
    }

    /** Has the module's values found out anew; they still serve when that fails. */
    invalidate(modulePackage: ModulePackage): void {
        this.cache.invalidate(getId(modulePackage));
    }

    /** Takes a status, and tells the section's listeners when it is a new one. */
    updateStatus(modulePackage: ModulePackage, status: string, courseId?: number, sectionId?: number): void {
        const previous = this.get(modulePackage, 'status', true);
        this.storeCourseAndSection(modulePackage, courseId, sectionId);

        if (previous === undefined || previous === status) {
            this.set(modulePackage, 'status', status);

            return;
        }

        const data = {
            courseId: this.get(modulePackage, 'courseId', true),
            sectionId: this.get(modulePackage, 'sectionId', true),
        };
        this.invalidate(modulePackage);
        this.set(modulePackage, 'status', status);

        if (data.courseId !== undefined && data.sectionId !== undefined) {
            CoreEvents.trigger(
                CoreEvents.SECTION_STATUS_CHANGED,
                data as { courseId: number; sectionId: number },
                this.siteId,
            );
        }
    }

    storeCourseAndSection(modulePackage: ModulePackage, courseId?: number, sectionId?: number): void {
        if (courseId !== undefined) {
            this.set(modulePackage, 'courseId', courseId);
        }
        if (sectionId !== undefined) {
            this.set(modulePackage, 'sectionId', sectionId);
        }
    }
}

function getId({ component, componentId }: ModulePackage): string {
    return CoreFilepool.getPackageId(component, componentId);
}
