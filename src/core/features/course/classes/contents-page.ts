import { InjectionToken } from '@angular/core';

/** What an activity asks of the page with a course's contents, when it is the whole course. */
export interface CourseContentsPage {
    doRefresh(refresher?: HTMLIonRefresherElement, showErrors?: boolean): Promise<unknown>;
}

/** The page around the activity. Missing when the activity has a page of its own. */
export const COURSE_CONTENTS_PAGE = new InjectionToken<CourseContentsPage>('COURSE_CONTENTS_PAGE');
