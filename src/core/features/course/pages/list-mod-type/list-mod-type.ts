/*
 * Lists the activities of one type, or of one group of types, section by section. The loader
 * drives it: route parameters set the course, type and title, then readSections fetches the
 * course's sections, narrows them and returns a function that puts the result on the page. The
 * parameters have to be in place before a read, since both reading and forgetting use courseId.
 */
import { Component, type OnInit } from '@angular/core';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreContentDirective } from '@core/directives/content';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreNavigator } from '@core/services/navigator';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourseModuleComponent } from '../../components/module/module';
import { CoreCourse } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import { whenCourseMayHaveOpened } from '../../services/course-helper/closed';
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
        CoreFormatTextDirective,
        CoreLoadedComponent,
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
    protected readonly loader = new CoreLoader({
        read: () => this.readSections(),
        forget: () => CoreCourse.invalidateSections(this.courseId),
        errorText: 'core.course.couldnotloadsectioncontent',
    });
    protected courseId!: number;
    private modName = '';

    ngOnInit(): void {
        // Passed as a function, so that it looks at the sections of the latest read and not at the
        // empty list from before the first one.
        this.loader.followTime(whenCourseMayHaveOpened(() => this.sections));
        this.loader.follow(params => {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            this.modName = CoreNavigator.getRequiredRouteParam('modName', { params });
            this.title =
                CoreNavigator.getRouteParam('title', { params }) ?? CoreCourse.translateModuleName(this.modName, '');
        });
    }

    private async readSections(): Promise<ShowContent> {
        // With "resources" this gives six types; a name without a group, such as "quiz", gives
        // just itself.
        const types = TYPE_GROUPS[this.modName] ?? [this.modName];
        // Sections are copied with a shorter module list, which leaves the full lists in the
        // answer of getSections untouched. The last filter has to come after that: for
        // "resources", a section with a page and a quiz keeps the page, and one with only a quiz
        // drops out.
        const found = (await CoreCourse.getSections(this.courseId, false, true))
            .filter(section => CoreCourseHelper.canUserViewSection(section))
            .map(section => ({
                ...section,
                modules: section.modules.filter(
                    module => types.includes(module.modname) && !CoreCourseHelper.isModuleStealth(module, section),
                ),
            }))
            .filter(({ modules }) => modules.length);
        // A failure here must not cost the user the list, so it is swallowed.
        await ignoreErrors(CoreCourseHelper.loadOfflineCompletion(this.courseId, found));
        const { sections } = await CoreCourseHelper.addHandlerDataForModules(found, this.courseId);

        // Nothing on the page changes until all reading has succeeded.
        return () => {
            this.sections = sections;
            // Fills in only an empty title. With no section left, the raw type name is shown.
            this.title ||= sections.at(0)?.modules.at(0)?.modplural ?? this.modName;
        };
    }
}
