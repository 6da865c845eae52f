import { Component, Input, type OnInit, type QueryList, ViewChildren } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreCourse } from '@core/features/course/services/course';
import type { CourseBlock } from '@core/features/course/services/types';
import { CoreCoursesDashboard } from '@core/features/courses/services/dashboard';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ModalController } from '@core/singletons/ionic';
import { ignoreErrors } from '@core/utils/promises';
import { CoreBlockDelegate } from '../../services/block-delegate';
import { CoreBlockHelper } from '../../services/block-helper';
import { CoreBlockComponent } from '../block/block';

/** The blocks of a course, or those at the side of a dashboard, in a drawer. */
@Component({
    selector: 'core-block-side-blocks',
    imports: [CoreBlockComponent, CoreEmptyBoxComponent, CoreLoadingComponent, PAGE_PARTS],
    templateUrl: './side-blocks.html',
})
export class CoreBlockSideBlocksComponent implements OnInit {
    @Input() contextLevel = '';
    @Input() instanceId = 0;

    /** The dashboard's page whose blocks are shown. */
    @Input() myDashboardPage?: string;

    @ViewChildren(CoreBlockComponent) blocksComponents?: QueryList<CoreBlockComponent>;

    blocks: CourseBlock[] = [];
    loaded = false;

    /** False also when the app knows none of the types. A plug-in of the site may bring them later. */
    get hasBlocksToShow(): boolean {
        return CoreBlockDelegate.hasSupportedBlock(this.blocks.filter(({ visible }) => visible));
    }

    async ngOnInit(): Promise<void> {
        await this.loadContent();
        this.loaded = true;
    }

    async invalidateBlocks(): Promise<void> {
        await Promise.allSettled([
            this.contextLevel === 'course'
                ? CoreCourse.invalidateCourseBlocks(this.instanceId)
                : CoreCoursesDashboard.invalidateDashboardBlocks(this.myDashboardPage),
            ...(this.blocksComponents?.map(component => component.invalidate()) ?? []),
        ]);
    }

    async loadContent(): Promise<void> {
        try {
            const blocks =
                this.contextLevel === 'course'
                    ? await CoreBlockHelper.getCourseBlocks(this.instanceId)
                    : (await CoreCoursesDashboard.getDashboardBlocks(undefined, undefined, this.myDashboardPage))
                          .sideBlocks;

            this.blocks = blocks.filter(({ name, contents }) => name !== 'html' || !!contents?.content.trim());
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            this.blocks = [];
        }
    }

    async doRefresh(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(this.invalidateBlocks());
        await this.loadContent();
        await refresher?.complete();
    }

    async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }
}
