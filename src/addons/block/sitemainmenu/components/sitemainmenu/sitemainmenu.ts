/*
 * Loads the section of the site home that has number 0 and lists its modules, leaving out the
 * stealth ones. The fetch reads the sections, adds handler data to the one it needs, and returns a
 * function that puts the result on the component. Invalidating works from the section that was put
 * there last.
 */
import { Component } from '@angular/core';
import type { ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreBlockBaseComponent } from '@core/features/block/classes/base-block-component';
import { CoreCourseModuleComponent } from '@core/features/course/components/module/module';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import type { CourseModuleRecord, CourseSectionRecord } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { allPromises } from '@core/utils/promises';

/** The site's own activities: the first section of its front page. */
@Component({
    selector: 'addon-block-sitemainmenu',
    imports: [BASIC_PARTS, CoreCourseModuleComponent, CoreFormatTextDirective, CoreLoadedComponent],
    templateUrl: './sitemainmenu.html',
    styleUrl: '../../../../../core/features/block/classes/row-block.scss',
})
export class AddonBlockSiteMainMenuComponent extends CoreBlockBaseComponent {
    section?: CourseSectionRecord;
    modules: CourseModuleRecord[] = [];

    protected readonly siteHomeId = CoreSites.getCurrentSiteHomeId();

    constructor() {
        super('AddonBlockSiteMainMenuComponent');
    }

    override async invalidateContent(): Promise<void> {
        // Before the first load there is no section, and only the section list is invalidated.
        // Stealth modules are included here, although they aren't listed.
        const modules = this.section?.modules ?? [];

        await allPromises([
            CoreCourse.invalidateSections(this.siteHomeId),
            ...(modules.length ? [CoreCourseModulePrefetchDelegate.invalidateModules(modules, this.siteHomeId)] : []),
        ]);
    }

    protected override async fetchContent(): Promise<ShowContent> {
        const sections = await CoreCourse.getSections(this.siteHomeId, false, true);
        // Found by its number, not by its place in the list.
        const section = sections.find(({ section }) => section === 0);

        if (section) {
            await CoreCourseHelper.addHandlerDataForModules([section], this.siteHomeId, undefined, undefined, true);
        }

        // Nothing on the component changes until this function runs, so a read that throws leaves
        // the earlier section in place. Without a section 0 the list becomes empty.
        return () => {
            this.section = section;
            this.modules = section?.modules.filter(({ isStealth }) => !isStealth) ?? [];
        };
    }
}
