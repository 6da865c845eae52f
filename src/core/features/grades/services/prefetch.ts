import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreGrades } from './grades';
import { GRADES_COMPONENT } from '../constants';

/** Downloads what the user's grades in a course need without a connection, the pictures in the feedback too. */
export async function prefetchGrades(courseId: number): Promise<void> {
    const siteId = CoreSites.getCurrentSiteId();
    const [{ tabledata = [] }] = await Promise.all([
        CoreGrades.getCourseGradesTable(courseId, undefined, siteId, true),
        // Only the newest grades at the top need them, and older sites don't know the question.
        CoreGrades.getGradeItems(courseId, undefined, undefined, siteId, true).catch(() => []),
    ]);
    const files = tabledata.flatMap(({ feedback }) =>
        CoreFilepool.extractDownloadableFilesFromHtmlAsFakeFileObjects(String(feedback?.content ?? '')),
    );

    await CoreFilepool.addFilesToQueue(siteId, files, GRADES_COMPONENT, courseId);
}
