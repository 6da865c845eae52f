import { NgZone } from '@angular/core';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { GROUP_MODES } from '@core/site-protocol/groups';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { AddonModAssignModule } from '../../assign.feature';
import { AddonModAssignIndexComponent } from './index';

const GROUP = 4;

describe("An assignment's page", () => {
    const { app, server, signIn } = useAccounts([
        { provide: LOAD_FEATURES, useValue: async () => [AddonModAssignModule] },
    ]);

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

        await vi.waitFor(() => expect(screen.instance.assign).toBeDefined(), 10_000);
        expect(screen.instance.summary?.participantcount).toBe(3);
        screen.destroy();
    });
});
