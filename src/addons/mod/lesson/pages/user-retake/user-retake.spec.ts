/*
 * Checks that the page with one person's attempts finds somebody who is listed in only one of the
 * teacher's groups. A fake site answers the calls, the router supplies the parameters, and the
 * test waits until the name appears in the rendered page.
 */
import { Component, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { Router } from '@core/singletons/angular';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { AddonModLessonUserRetakePage } from './user-retake';

/**
 * An empty target for the route, needed only so that the navigation succeeds.
 */
@Component({ template: '' })
class AnyPage {}

describe('What somebody has done in a lesson', () => {
    const { app, server, signIn } = useAccounts([provideRouter([{ path: '**', component: AnyPage }])]);

    test('is shown to teachers who see people only group by group', async () => {
        // A single finished attempt is enough: with no `retake` in the address, the page takes the
        // last one.
        const attempt = { try: 0, grade: 50, timestart: 1, timeend: 2, end: 1 };
        const bo = { id: 4, fullname: 'Bo Lind', bestgrade: 50, attempts: [attempt] };
        Object.assign(server.functions, {
            mod_lesson_get_lessons_by_courses: () => ({ lessons: [{ id: 5, coursemodule: 50, name: 'River' }] }),
            core_group_get_activity_groupmode: () => ({ groupmode: 1 }),
            core_group_get_activity_allowed_groups: () => ({
                groups: [8, 9].map(id => ({ id, name: `Group ${id}` })),
                canaccessallgroups: false,
            }),
            // Group 8 is empty and group 9 has the student, so reading just the first group would
            // fail. The parameter arrives as text, hence the quotes.
            mod_lesson_get_attempts_overview: ({ groupid }) => ({ data: { students: groupid === '9' ? [bo] : [] } }),
            mod_lesson_get_user_attempt: () => ({ answerpages: [], userstats: { grade: 50, completed: 1 } }),
        } satisfies typeof server.functions);
        await signIn();
        // Before rendering, because the page reads its parameters while it is being constructed.
        await Router.navigateByUrl('/any?courseId=7&cmId=50&userId=4');
        const page = app.injector.get(NgZone).run(() => render(app, AddonModLessonUserRetakePage));

        // The page loads asynchronously, so the check is repeated until the name is there.
        await vi.waitFor(() => expect(page.location.nativeElement.textContent).toContain('Bo Lind'));
        page.destroy();
    });
});
