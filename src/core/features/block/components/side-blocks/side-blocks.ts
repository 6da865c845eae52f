/*
 * Reads the blocks for the drawer through a CoreLoader, from the course or from the dashboard's
 * side region, depending on contextLevel. The loader's read and forget must choose the same
 * source, or a refresh would show stored blocks again. Blocks of unknown types stay in the list,
 * because their CoreBlockComponent waits for a handler; only emptied ones are taken out.
 */
import { Component, Input, type QueryList, ViewChildren } from '@angular/core';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreCourse } from '@core/features/course/services/course';
import type { CourseBlock } from '@core/features/course/services/types';
import { CoreCoursesDashboard } from '@core/features/courses/services/dashboard';
import { ModalController } from '@core/singletons/ionic';
import { CoreBlockDelegate, isEmptyText } from '../../services/block-delegate';
import { CoreBlockHelper } from '../../services/block-helper';
import { CoreBlockComponent } from '../block/block';

/** The blocks of a course, or those at the side of a dashboard, in a drawer. */
@Component({
    selector: 'core-block-side-blocks',
    imports: [CoreBlockComponent, CoreLoadedComponent, PAGE_PARTS],
    templateUrl: './side-blocks.html',
})
export class CoreBlockSideBlocksComponent {
    @Input() contextLevel = '';
    @Input() instanceId = 0;

    /** The dashboard's page whose blocks are shown. */
    @Input() myDashboardPage?: string;

    @ViewChildren(CoreBlockComponent) blocksComponents?: QueryList<CoreBlockComponent>;

    blocks: CourseBlock[] = [];

    /**
     * read only fetches; the function it returns puts the result on the screen, so blocks keeps
     * its old value until that is called.
     */
    protected readonly loader = new CoreLoader({
        read: async () => {
            const blocks =
                this.contextLevel === 'course'
                    ? await CoreBlockHelper.getCourseBlocks(this.instanceId)
                    : (await CoreCoursesDashboard.getDashboardBlocks(undefined, undefined, this.myDashboardPage))
                          .sideBlocks;

            return () => {
                // An html block with the content " " is dropped here. Hidden blocks and unknown
                // types pass.
                this.blocks = blocks.filter(block => !isEmptyText(block));
            };
        },
        // allSettled lets each part finish even if another fails. Before the first rendering there
        // are no block components, and only the list is invalidated.
        forget: () =>
            Promise.allSettled([
                this.contextLevel === 'course'
                    ? CoreCourse.invalidateCourseBlocks(this.instanceId)
                    : CoreCoursesDashboard.invalidateDashboardBlocks(this.myDashboardPage),
                ...(this.blocksComponents?.map(component => component.invalidate()) ?? []),
            ]),
    });

    /** False also when the app knows none of the types. A plug-in of the site may bring them later. */
    protected get hasBlocksToShow(): boolean {
        return CoreBlockDelegate.hasSupportedBlock(this.blocks);
    }

    async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }
}
