import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import type { CourseAccess } from '@core/features/course/services/course-options-delegate';
import { CoreCourses } from '@core/features/courses/services/courses';
import type { CourseOptionFlags } from '@core/features/courses/services/types';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { arrayToObject } from '@core/utils/lists';
import { ignoreErrors } from '@core/utils/promises';
import { CoreGrades } from './grades';
import { findActivityLink } from './grades-helper/cells';
import * as legacyRows from './grades-helper/legacy-rows';
import * as menu from './grades-helper/menu';
import * as navigation from './grades-helper/navigation';
import * as table from './grades-helper/table';
import type {
    CourseGradeSummary,
    GradeItemDisplay,
    GradeMenuOption,
    GradesRow,
    GradesTableView,
    LegacyGradesRow,
    SiteGradeItem,
    SiteGradesTable,
    SiteGradesTableRow,
} from './types';

/** Turns the site's grades into what screens show, and takes people to them. */
@Injectable({ providedIn: 'root' })
export class CoreGradesHelperProvider {
    // Tables.

    formatGradesTable(siteTable: SiteGradesTable): Promise<GradesTableView> {
        return table.formatGradesTable(siteTable);
    }

    formatGradesTableRows(rows: SiteGradesTableRow[]): Promise<GradesRow[]> {
        return table.formatGradesTableRows(rows);
    }

    /** @param isLegacy Of a site before 4.1. */
    formatGradeRowForTable(row: SiteGradesTableRow, isLegacy: boolean): Promise<GradesRow> {
        return table.formatGradeRowForTable(row, isLegacy);
    }

    /** @param siteClasses The names of styles that the site gives the row's first cell. */
    setRowStyleClasses(row: GradesRow, siteClasses: string): void {
        table.setRowStyleClasses(row, siteClasses);
    }

    // The grades of one activity.

    /** The current user's rows of the activity. */
    async getModuleGrades(courseId: number, moduleId: number): Promise<GradesRow[]> {
        const siteTable = await CoreGrades.getCourseGradesTable(courseId);

        return table.formatGradesTableRows(findRowsOfModule(siteTable, moduleId));
    }

    /** What is graded in the activity: its main grade, and for instance outcomes. */
    async getGradeModuleItems(
        courseId: number,
        moduleId: number,
        userId?: number,
        groupId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<GradeItemDisplay[]> {
        const items = await CoreGrades.getGradeItems(courseId, userId, groupId, siteId, ignoreCache);

        return items
            .filter(({ cmid }) => cmid !== undefined && Number(cmid) === Number(moduleId))
            .map(item => this.formatGradeItem(item));
    }

    formatGradeItem(item: SiteGradeItem): GradeItemDisplay {
        return { ...item, grade: item.graderaw };
    }

    async invalidateGradeModuleItems(
        courseId: number,
        userId?: number,
        groupId?: number,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await CoreGrades.invalidateCourseGradesItemsData(courseId, userId ?? site.getUserId(), groupId, site.getId());
    }

    // The totals of all courses.

    /** Names the courses, as far as the site tells their names. Those that the user can't see are left out. */
    async getGradesCourseData(grades: CourseGradeSummary[]): Promise<CourseGradeSummary[]> {
        const ownCourses = await ignoreErrors(
            CoreCourses.getUserCourses(undefined, undefined, ReadingStrategy.ONLY_CACHE),
            [],
        );

        if (this.addCourseData(grades, arrayToObject(ownCourses, 'id'))) {
            try {
                const ids = grades.map(({ courseid }) => courseid).join();

                this.addCourseData(grades, arrayToObject(await CoreCourses.getCoursesByField('ids', ids), 'id'));
            } catch {
                // The totals are of use without some of the names.
                this.addCourseData(grades, arrayToObject(await ignoreErrors(CoreCourses.getUserCourses(), []), 'id'));
                grades.forEach(grade => (grade.courseFullName ??= Translate.instant('core.course')));
            }
        }

        return grades.filter(({ courseFullName }) => courseFullName !== undefined);
    }

    /** Gives back whether a course was missing. */
    addCourseData(grades: CourseGradeSummary[], courses: Record<number, { fullname: string }>): boolean {
        let isMissing = false;

        for (const grade of grades) {
            const course = courses[grade.courseid];
            isMissing ||= !course;

            if (course) {
                grade.courseFullName = course.fullname;
            }
        }

        return isMissing;
    }

    // Choosing a grade.

    /**
     * The grades to choose from.
     *
     * @param gradingType The highest grade; below zero for a scale.
     * @param moduleId Whose scale it is, unless given.
     * @param defaultLabel Adds an option in front.
     * @param scale The scale's items, separated by commas.
     */
    async makeGradesMenu(
        gradingType?: number,
        moduleId?: number,
        defaultLabel = '',
        defaultValue: string | number = '',
        scale?: string,
    ): Promise<GradeMenuOption[]> {
        return menu.makeGradesMenu(gradingType ?? 0, moduleId, defaultLabel, defaultValue, scale);
    }

    getGradeLabelFromValue(options: GradeMenuOption[], value?: string | number | null): string | undefined {
        return options.find(option => String(option.value) === String(value))?.label;
    }

    // Going to the grades.

    /** Opens somebody's grades in a course, where possible at those of an activity. */
    goToGrades(courseId: number, userId?: number, moduleId?: number, siteId?: string): Promise<void> {
        return navigation.goToGrades(courseId, userId, moduleId, siteId);
    }

    /** Whether the user sees the grades of the course. */
    showGradebook(courseId: number, accessData?: CourseAccess, navOptions?: CourseOptionFlags): Promise<boolean> {
        return navigation.showGradebook(courseId, accessData, navOptions);
    }

    // The form that older screens expect.

    formatGradeRow(row: SiteGradesTableRow): Promise<LegacyGradesRow> {
        return legacyRows.formatGradeRow(row);
    }

    getGradesTableRow(siteTable: SiteGradesTable, gradeId: number): Promise<LegacyGradesRow | undefined> {
        return legacyRows.getGradesTableRow(siteTable, gradeId);
    }

    getModuleGradesTableRows(siteTable: SiteGradesTable, moduleId: number): Promise<LegacyGradesRow[]> {
        return Promise.all(findRowsOfModule(siteTable, moduleId).map(row => legacyRows.formatGradeRow(row)));
    }

    async getGradeItem(
        courseId: number,
        gradeId: number,
        userId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<LegacyGradesRow | undefined> {
        const siteTable = await CoreGrades.getCourseGradesTable(courseId, userId, siteId, ignoreCache);

        return legacyRows.getGradesTableRow(siteTable, gradeId);
    }
}

export const CoreGradesHelper = makeSingleton(CoreGradesHelperProvider);

function findRowsOfModule({ tabledata = [] }: SiteGradesTable, moduleId: number): SiteGradesTableRow[] {
    return tabledata.filter(({ itemname }) => findActivityLink(itemname)?.moduleId === moduleId);
}
