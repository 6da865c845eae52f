/*
 * Renders the page of an assignment against a fake site and checks what teachers and learners get
 * to see. Each test first fills `server.functions` with answers by the name of the web service
 * function, then signs in, renders the component and polls until the loaded content is there. The
 * ids in the answers, the module and the events have to agree, because the page looks its
 * assignment up by them.
 */
import { NgZone } from '@angular/core';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { GROUP_MODES } from '@core/site-protocol/groups';
import { CoreEvents } from '@core/singletons/events';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { offline } from '../../../../../testing/unit/offline';
import { render } from '../../../../../testing/unit/render';
import { AddonModAssignModule } from '../../assign.feature';
import { AddonModAssign, AddonModAssignProvider } from '../../services/assign';
import { AddonModAssignIndexComponent } from './index';

/**
 * The only group for which the fake site has a summary. A request for group 0 gets none, so the
 * count of 3 proves that the page asked for group 4.
 */
const GROUP = 4;

describe("An assignment's page", () => {
    const { app, network, server, signIn } = useAccounts([
        { provide: LOAD_FEATURES, useValue: async () => [AddonModAssignModule] },
    ]);

    // The first row answers the list itself. The second answers with an error, so the page has to
    // conclude from the group's summary that this is a teacher.
    it.each([
        { list: 'answers', submissions: () => ({ assignments: [{ submissions: [] }], warnings: [] }) },
        { list: 'has trouble', submissions: () => ({ exception: 'x', errorcode: 'dmlreadexception', message: 'x' }) },
    ])('is that of a teacher for who grades a single group, when the list $list', async ({ submissions }) => {
        server.functions = {
            mod_assign_get_assignments: () => ({
                courses: [{ id: 7, assignments: [{ id: 12, cmid: 70, configs: [] }] }],
            }),
            mod_assign_get_submissions: submissions,
            // There is none of all participants together.
            mod_assign_get_submission_status: ({ groupid }: Record<string, string>) => ({
                gradingsummary: Number(groupid) === GROUP ? { participantcount: 3 } : undefined,
                assignmentdata: {},
            }),
            // Without access to all groups, the page has to settle on a group that is allowed
            // before it asks for the summary.
            core_group_get_activity_groupmode: () => ({ groupmode: GROUP_MODES.SEPARATE, warnings: [] }),
            core_group_get_activity_allowed_groups: () => ({
                groups: [{ id: GROUP, name: 'Herons' }],
                canaccessallgroups: false,
                warnings: [],
            }),
        };
        await signIn();
        const module = { id: 70, instance: 12, modname: 'assign', name: 'Report' } as CourseModuleRecord;
        const show = () => render(app, AddonModAssignIndexComponent, { module, courseId: 7 });
        const screen = app.injector.get(NgZone).run(show);

        // `assign` and `summary` are set in the same synchronous step, so the next line needs no
        // wait of its own.
        await vi.waitFor(() => expect(screen.instance.assign).toBeDefined(), 10_000);
        expect(screen.instance.summary?.participantcount).toBe(3);
        screen.destroy();
    });

    it('shows a learner what was just saved, however long the site takes for all the rest', async () => {
        // Read anew by each call of the fake function, so changing it later changes what the site
        // answers.
        let status = 'new';
        server.functions = {
            mod_assign_get_assignments: () => ({
                courses: [{ id: 7, assignments: [{ id: 12, cmid: 70, configs: [] }] }],
            }),
            // A warning instead of a list leads the page to the learner's view.
            mod_assign_get_submissions: () => ({ assignments: [], warnings: [{ warningcode: '1' }] }),
            mod_assign_get_submission_status: () => ({
                lastattempt: { submission: { id: 5, status, attemptnumber: 0 }, submissionsenabled: true },
                assignmentdata: {},
            }),
        };
        const siteId = (await signIn()).getId();
        const module = { id: 70, instance: 12, modname: 'assign', name: 'Report' } as CourseModuleRecord;
        const show = () => render(app, AddonModAssignIndexComponent, { module, courseId: 7 });
        const screen = app.injector.get(NgZone).run(show);
        const getText = (): string => (screen.location.nativeElement as HTMLElement).innerText;
        await vi.waitFor(() => expect(getText()).toContain('Nothing handed in'), 10_000);

        status = 'submitted';
        // Without this, the next load could get the stored answer that still says "new".
        await AddonModAssign.invalidateAllSubmissionData(12);
        // From here on only the submission status is answered. All other requests stay pending, so
        // the text can't change in time if the page waits for any of them first.
        const answer = network.answer;
        network.answer = request =>
            request.body['wsfunction'] === 'mod_assign_get_submission_status'
                ? answer(request)
                : new Promise(() => undefined);
        // The event counts only if user 3 is the one signed in and 12 is the assignment shown.
        CoreEvents.trigger(AddonModAssignProvider.SUBMISSION_SAVED_EVENT, { assignmentId: 12, userId: 3 }, siteId);
        await vi.waitFor(() => expect(getText()).toContain('Submitted'), 2000);
        network.answer = answer;
        screen.destroy();
    });

    it('lets nobody submit a draft that the site would refuse: the last date has passed without a connection', async () => {
        // The cut-off date is in seconds since 1970, so 1000 is long past. Drafts are on, because
        // only then is there a separate step to submit.
        const assign = { id: 12, cmid: 70, configs: [], submissiondrafts: 1, cutoffdate: 1000 };
        server.functions = {
            mod_assign_get_assignments: () => ({ courses: [{ id: 7, assignments: [assign] }] }),
            mod_assign_get_submissions: () => ({ assignments: [], warnings: [{ warningcode: '1' }] }),
            mod_assign_get_submission_status: () => ({
                lastattempt: {
                    submission: { id: 5, status: 'draft', attemptnumber: 0 },
                    submissionsenabled: true,
                    cansubmit: true,
                },
                assignmentdata: {},
            }),
        };
        await signIn();
        const module = { id: 70, instance: 12, modname: 'assign', name: 'Report' } as CourseModuleRecord;
        const show = () => render(app, AddonModAssignIndexComponent, { module, courseId: 7 });
        const getText = (screen: ReturnType<typeof show>): string =>
            (screen.location.nativeElement as HTMLElement).innerText;
        // The visit with a connection shows that the button appears when the site allows it, and
        // leaves behind the answers that the visit offline reads.
        const online = app.injector.get(NgZone).run(show);
        await vi.waitFor(() => expect(getText(online)).toContain('Submit for grading'), 10_000);
        online.destroy();

        await offline(async () => {
            const screen = app.injector.get(NgZone).run(show);
            // Waits for the draft first: a page that is still loading has no button either, and
            // would pass the next check.
            await vi.waitFor(() => expect(getText(screen)).toContain('Draft, not submitted'), 10_000);
            expect(getText(screen)).not.toContain('Submit for grading');
            screen.destroy();
        });
    });
});
