import type { SiteGradesColumn } from '@core/site-protocol/grades';

export type { GradeMenuOption } from '@core/utils/menus';

// What the site sends.

export interface SiteGradesCell {
    /** Names of styles, separated by blanks. */
    class?: string;

    /** Markup. */
    content?: string | number | null;
    colspan?: number;
    rowspan?: number;

    /** Of an item's cell: "row_ITEM_USER". */
    id?: string;
}

/** Columns that the site doesn't show are missing. A "leader" stands at the left of all that is in a category. */
export type SiteGradesTableRow = Partial<Record<SiteGradesColumn | 'leader', SiteGradesCell>>;

/** Somebody's grades in a course, as the site's own report shows them. */
export interface SiteGradesTable {
    /** How deeply categories nest. */
    maxdepth: number;
    tabledata?: SiteGradesTableRow[];
}

/** Something that is graded, and somebody's grade for it. */
export interface SiteGradeItem {
    id: number;
    itemname?: string | null;

    /** "course" and "category" are totals. */
    itemtype?: string;

    /** The activity that it belongs to. */
    cmid?: number;

    /** Tells apart what is graded in one activity. 0 is its main grade. */
    itemnumber?: number | null;

    /** Of the outcome that it grades, if any. */
    outcomeid?: number | null;
    graderaw?: number | null;
    gradeformatted?: string;

    /** Seconds. */
    gradedategraded?: number | null;
    gradeishidden?: boolean;

    /** Markup. */
    feedback?: string;
}

/** Somebody's total in a course. */
export interface CourseGradeSummary {
    courseid: number;

    /** Formatted; "-" when there is none. */
    grade?: string | null;

    // Added by the app.
    courseFullName?: string;
}

// What screens show.

export type GradesColumnName = 'gradeitem' | Exclude<SiteGradesColumn, 'itemname'>;

export interface GradesColumn {
    name: GradesColumnName;
    colspan: number;

    /** Shown only below an opened row, where there is no room for all columns. */
    hiddenPhone: boolean;
}

/** A row of a table of grades: an item, the name of a category, or the "leader" at the left of what is in a category. */
export interface GradesRow extends Partial<Record<Exclude<GradesColumnName, 'gradeitem'>, string>> {
    /** Of the grade item. */
    id?: number;
    itemtype?: 'leader' | 'category' | 'total' | 'activity' | 'manual';
    gradeitem?: string;

    /** The course module that it belongs to. */
    moduleId?: number;

    /** Columns that the first cell spans. */
    colspan?: number;

    /** Rows that a leader spans. */
    rowspan?: number;
    rowclass: string;
    expandable?: boolean;
    expanded?: boolean;
    ariaLabel?: string;
}

export interface GradesTableView {
    columns: GradesColumn[];
    rows: GradesRow[];
}

/** A grade item that was made ready for a screen. */
export interface GradeItemDisplay extends SiteGradeItem {
    grade?: number | string | null;
}

/** A row in the form of older screens: texts under the site's own names of columns. */
export interface LegacyGradesRow extends Partial<Record<SiteGradesColumn, string>> {
    rowclass: string;

    /** The activity that the item belongs to. */
    link?: string;
    icon?: string;
    itemtype?: string;
}
