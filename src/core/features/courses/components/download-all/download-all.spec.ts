/*
 * Tests the button that downloads a list of courses, and the switch that decides which downloads a
 * site offers. Both tests share one signed-in account, whose site has the course tables. The first
 * follows the button from its first status through a tap to the status after the download; the
 * second builds the switch with different features disabled.
 */
import { NgZone } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { SITE_SCHEMA as COURSE_SCHEMA } from '@core/features/course/services/database/course';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { CoreCourses } from '../../services/courses';
import { CourseDownloadSwitch } from '../../services/courses/download-switch';
import type { ListedCourseRecord } from '../../services/types';
import { CoreCoursesDownloadAllComponent } from './download-all';

const { app, signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, useValue: [COURSE_SCHEMA], multi: true }]);

// The site has to exist first: the tests write course statuses and ask for the current site.
beforeAll(async () => void (await signIn()));

it('downloads the courses of the list that the user is in', async () => {
    // Courses 1 and 3 count as the user's own; 2 must be left out.
    const courses = [1, 2, 3].map(id => ({ id, isEnrolled: id !== 2 })) as ListedCourseRecord[];
    // Instead of downloading, the mock stores the status that the button reads once the download
    // is over.
    const download = vi.spyOn(CoreCourseHelper.instance, 'prefetchCourses').mockImplementation(async list => {
        await Promise.all(list.map(({ id }) => CoreCourse.setCourseStatus(id, CoreConstants.DOWNLOADED)));
    });
    const button = app.injector.get(NgZone).run(() => {
        const shown = render(app, CoreCoursesDownloadAllComponent, { courses });
        // Called by hand, since this is what starts the first reading of the status.
        shown.instance.ngOnChanges();

        return shown.location.nativeElement as HTMLElement;
    });

    await vi.waitFor(() => expect(button.textContent).toContain('Download courses'));
    button.querySelector('ion-button')!.click();

    await vi.waitFor(() => expect(button.textContent).toContain('Refresh courses'));
    // One tap makes exactly one call, with the courses 1 and 3.
    expect(download.mock.calls.map(([list]) => list.map(({ id }) => id))).toEqual([[1, 3]]);
});

it.each([
    { disabled: [], isForEach: true, isForAll: true },
    { disabled: ['NoDelegate_CoreCourseDownload'], isForEach: false, isForAll: true },
    { disabled: ['NoDelegate_CoreCoursesDownload'], isForEach: true, isForAll: false },
])('offers only the downloads that the site allows: without $disabled', ({ disabled, ...expected }) => {
    const site = CoreSites.getRequiredCurrentSite();
    const isDisabled = vi
        .spyOn(site, 'isFeatureDisabled')
        .mockImplementation(name => (disabled as string[]).includes(name));
    // With the option on, only the disabled features can make a difference to the result.
    CoreCourses.setCourseDownloadOptionsEnabled(true);

    const downloads = new CourseDownloadSwitch();

    expect(downloads).toMatchObject(expected);
    downloads.destroy();
    isDisabled.mockRestore();
});
