import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { GRADES_USER_REPORT_PATH } from '@core/site-protocol/grades';
import { CoreGradesReportLinkHandlerService } from './report-link';

/** Opens the grades of the person that a link to the report of one person names, else the user's own. */
@Injectable({ providedIn: 'root' })
export class CoreGradesUserLinkHandlerService extends CoreGradesReportLinkHandlerService {
    override name = 'CoreGradesUserLinkHandler';
    override pattern = new RegExp(`${GRADES_USER_REPORT_PATH}index\\.php.*[?&]id=\\d+`);
}

export const CoreGradesUserLinkHandler = makeSingleton(CoreGradesUserLinkHandlerService);
