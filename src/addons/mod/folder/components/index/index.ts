import { Component, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreShownRows } from '@core/classes/shown-rows';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import {
    CoreCourseModuleMainResourceComponent,
    type ShowContent,
} from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreCourse } from '@core/features/course/services/course';
import type { ModuleContentFile } from '@core/features/course/services/types';
import { CoreTextUtils } from '@core/services/utils/text';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModFolder } from '../../services/folder';
import { type FolderContents, readFolder } from './read-folder';

/** Shows one folder of the tree: its folders, which open on a page of their own, and its files. */
@Component({
    selector: 'addon-mod-folder-index',
    imports: [
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreEmptyBoxComponent,
        CoreFileComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadingComponent,
        LIST_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModFolderIndexComponent extends CoreCourseModuleMainResourceComponent {
    protected override readonly service = AddonModFolder;

    /** Such as "/Pictures/Birds/". */
    protected readonly path = CoreTextUtils.decodeURIComponent(
        inject(ActivatedRoute).snapshot.paramMap.get('folder') ?? '/',
    );
    protected contents: FolderContents<ModuleContentFile> = { folders: [], files: [] };
    protected readonly rows = new CoreShownRows();

    protected async openFolder(name: string): Promise<void> {
        // One segment of the address.
        const folder = encodeURIComponent(`${this.path}${name}/`);

        await this.openPage(folder, { module: this.module });
    }

    protected override async fetchContent(refresh = false): Promise<ShowContent> {
        const [files, folder] = await Promise.all([
            CoreCourse.getModuleContents(this.module, undefined, undefined, false, refresh),
            // Older sites don't tell; the files are there all the same.
            ignoreErrors(AddonModFolder.getActivity(this.courseId, this.module.id)),
        ]);

        return () => {
            this.contents = readFolder(files, this.path);
            if (this.path === '/') {
                this.description = folder?.intro ?? this.module.description;
                this.dataRetrieved.emit(folder ?? this.module);
            } else {
                this.dataRetrieved.emit({ name: this.path.split('/').at(-2) });
            }
        };
    }

    protected override async logActivity(): Promise<void> {
        if (this.path === '/') {
            await super.logActivity();
        }
    }
}
