import { Component, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreContentDirective } from '@core/directives/content';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourseModuleComponent } from '../../components/module/module';
import { CoreCourse } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import type { CourseSectionRecord } from '../../services/types';

/** Types that stand for several, since teachers know them as one. */
const TYPE_GROUPS: Record<string, string[] | undefined> = {
    resources: ['book', 'folder', 'imscp', 'page', 'resource', 'url'],
};

/** All activities of one type in a course. */
@Component({
    selector: 'page-core-course-list-mod-type',
    imports: [
        CoreContentDirective,
        CoreCourseModuleComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        PAGE_PARTS,
    ],
    templateUrl: './list-mod-type.html',
    styles: `
        section {
            padding-top: var(--core-space-2);
        }

        h2 {
            padding-inline: var(--core-space-2);
        }
    `,
})
export class CoreCourseListModTypePage implements OnInit {
    protected title = '';
    protected sections: CourseSectionRecord[] = [];
    protected loaded = false;
    protected courseId!: number;
    private modName = '';

    async ngOnInit(): Promise<void> {
        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            this.modName = CoreNavigator.getRequiredRouteParam('modName');
            this.title = CoreNavigator.getRouteParam('title') ?? CoreCourse.translateModuleName(this.modName);
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        await this.fetchData();
        this.loaded = true;
    }

    async refreshData(refresher?: HTMLIonRefresherElement | null): Promise<void> {
        await ignoreErrors(CoreCourse.invalidateSections(this.courseId));
        await this.fetchData();
        await refresher?.complete();
    }

    private async fetchData(): Promise<void> {
        const types = TYPE_GROUPS[this.modName] ?? [this.modName];

        try {
            const sections = (await CoreCourse.getSections(this.courseId, false, true))
                .filter(section => CoreCourseHelper.canUserViewSection(section))
                .map(section => ({
                    ...section,
                    modules: section.modules.filter(
                        module => types.includes(module.modname) && !CoreCourseHelper.isModuleStealth(module, section),
                    ),
                }))
                .filter(({ modules }) => modules.length);
            await ignoreErrors(CoreCourseHelper.loadOfflineCompletion(this.courseId, sections));
            const result = await CoreCourseHelper.addHandlerDataForModules(sections, this.courseId);

            this.sections = result.sections;
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.course.couldnotloadsectioncontent', true);
        }
    }
}
