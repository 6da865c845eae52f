/*
 * Lists the types of activities found in a course, or in the site home if the block isn't in a
 * course. The sections are read first, and the function that fetchContent returns then replaces
 * the list in one step. Opening a type hands its name and title to the page that lists its
 * activities.
 */
import { Component } from '@angular/core';
import type { ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreBlockBaseComponent } from '@core/features/block/classes/base-block-component';
import { CoreModIconComponent } from '@core/features/course/components/mod-icon/mod-icon';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';

interface ActivityType {
    modName: string;
    title: string;
}

/** The types of activities in a course. Each leads to a list of them. */
@Component({
    selector: 'addon-block-activitymodules',
    imports: [BASIC_PARTS, CoreLoadedComponent, CoreModIconComponent, LIST_PARTS],
    templateUrl: './activitymodules.html',
    styleUrl: '../../../../../core/features/block/classes/row-block.scss',
})
export class AddonBlockActivityModulesComponent extends CoreBlockBaseComponent {
    types: ActivityType[] = [];

    private get courseId(): number {
        // Outside a course the instance id belongs to something else, so it can't be used to read
        // sections.
        return this.contextLevel === 'course' ? this.instanceId : CoreSites.getCurrentSiteHomeId();
    }

    constructor() {
        super('AddonBlockActivityModulesComponent');
    }

    override async invalidateContent(): Promise<void> {
        await CoreCourse.invalidateSections(this.courseId);
    }

    protected override async fetchContent(): Promise<ShowContent> {
        const sections = await CoreCourse.getSections(this.courseId, false, true);
        // Whether a module is stealth depends on its section too, so this is checked before the
        // modules are flattened into one list.
        const modules = sections
            .filter(section => CoreCourseHelper.canUserViewSection(section))
            .flatMap(section => section.modules.filter(module => !CoreCourseHelper.isModuleStealth(module, section)))
            .filter(module => CoreCourse.moduleHasView(module));
        // One entry for each type: two forums and a quiz give two entries, and the last plural
        // name read for a type is the one kept.
        const titles = new Map(modules.map(({ modname, modplural }) => [modname, modplural]));

        return () => {
            this.types = [...titles]
                .map(([modName, title]) => ({ modName, title }))
                .sort((a, b) => a.title.localeCompare(b.title));
        };
    }

    protected async open({ modName, title }: ActivityType): Promise<void> {
        await CoreNavigator.navigateToSitePath(`course/${this.courseId}/list-mod-type`, { params: { modName, title } });
    }
}
