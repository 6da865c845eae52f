import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { PARTICIPANTS_OPTION_NAME, PARTICIPANTS_PAGE_NAME } from '../../constants';
import { CoreGradesCourseOptionHandlerService } from './course-option';

/** The grades of a course's participants, a tab for those who grade them. */
@Injectable({ providedIn: 'root' })
export class CoreGradesCourseParticipantsOptionHandlerService extends CoreGradesCourseOptionHandlerService {
    override readonly name = PARTICIPANTS_OPTION_NAME;

    protected override readonly isForGraders = true;
    protected override readonly page = PARTICIPANTS_PAGE_NAME;

    /** Their own tab downloads the participants. A large course has thousands of tables: each is read when it is opened. */
    override async prefetch(): Promise<void> {
        // Nothing is left to do.
    }
}

export const CoreGradesCourseParticipantsOptionHandler = makeSingleton(
    CoreGradesCourseParticipantsOptionHandlerService,
);
