import { Injectable } from '@angular/core';
import { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';

interface Cell {
    class?: string;
    content?: string;
    id?: string;
}

type TableRow = Partial<Record<'itemname' | 'grade' | 'range' | 'percentage' | 'feedback', Cell>>;

/** What the user got for an item. Columns that the site doesn't show are missing. */
export interface GradesRow {
    id: string;
    gradeitem: string;
    grade?: string;
    range?: string;
    percentage?: string;

    /** Markup. */
    feedback?: string;
    expanded?: boolean;
}

const MODULE_PAGE = /\/mod\/[^/]+\/[^/?]+\.php\?(?:[^"]*&)?id=(\d+)/;

/** Reads the user's grades the way screens show them. */
@Injectable({ providedIn: 'root' })
export class CoreGradesHelperProvider {
    /** The grades that belong to one activity. */
    async getModuleGrades(courseId: number, moduleId: number): Promise<GradesRow[]> {
        const site = CoreSites.getRequiredCurrentSite();
        const { tables } = await site.read<{ tables: { tabledata?: TableRow[] }[] }>(
            'gradereport_user_get_grades_table',
            { courseid: courseId, userid: site.getUserId() },
            {
                cacheKey: `zqGrades:table:${courseId}:${site.getUserId()}:0`,
                updateFrequency: CoreSite.FREQUENCY_USUALLY,
            },
        );

        return (tables[0]?.tabledata ?? [])
            .filter(({ itemname }) => getModuleId(itemname?.content) === moduleId)
            .map((row, index) => ({
                id: row.itemname?.id ?? String(index),
                gradeitem: CoreTextUtils.cleanTags(row.itemname?.content ?? '', { singleLine: true }),
                grade: readCell(row.grade),
                range: readCell(row.range),
                percentage: readCell(row.percentage),
                feedback: row.feedback?.content?.replace('&nbsp;', '').trim() || undefined,
            }));
    }
}

export const CoreGradesHelper = makeSingleton(CoreGradesHelperProvider);

function getModuleId(content?: string): number | undefined {
    const link = content && CoreDomUtils.convertToElement(content).querySelector('a[href]')?.getAttribute('href');

    return link ? Number(MODULE_PAGE.exec(link)?.[1]) : undefined;
}

function readCell(cell?: Cell): string | undefined {
    return cell?.content === undefined ? undefined : CoreTextUtils.cleanTags(cell.content, { singleLine: true }).trim();
}
