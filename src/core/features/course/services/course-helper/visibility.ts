import { CoreCourseProvider } from '../course';
import type { CourseModuleRecord, CourseSectionRecord } from '../types';

type Section = Pick<CourseSectionRecord, 'id' | 'uservisible'>;

/** Whether the user may open the module. */
export function canUserViewModule(module: Pick<CourseModuleRecord, 'uservisible'>, section?: Section): boolean {
    return module.uservisible !== false && (!section || canUserViewSection(section));
}

/** Whether the user may open what the section holds. */
export function canUserViewSection(section: Section): boolean {
    return section.uservisible !== false;
}

/** Whether the module can be opened but stands in no list. */
export function isModuleStealth(
    module: Pick<CourseModuleRecord, 'visible' | 'visibleoncoursepage'>,
    section?: Section,
): boolean {
    return (!!module.visible && module.visibleoncoursepage === 0) || (!!section && isSectionStealth(section));
}

export function isSectionStealth(section: Pick<CourseSectionRecord, 'id'>): boolean {
    return section.id === CoreCourseProvider.STEALTH_MODULES_SECTION_ID;
}

/** Whether there is anything to show of the section. */
export function sectionHasContent(
    section: Pick<CourseSectionRecord, 'availabilityinfo' | 'summary' | 'modules' | 'hiddenbynumsections'>,
): boolean {
    if (section.hiddenbynumsections) {
        return false;
    }

    return !!section.availabilityinfo || !!section.summary || !!section.modules?.length;
}
