/*
 * Renders the forum's page with a simulated server, while groups and rights take longer to answer
 * than the page waits. The first load has to finish without them, and the page must still take
 * over both when they arrive.
 */
import { NgZone } from '@angular/core';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { LOAD_FEATURES } from '@core/utils/feature';
import { wait } from '@core/utils/timing';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { AddonModForumModule } from '../../forum.feature';
import { AddonModForum } from '../../services/forum';
import { AddonModForumIndexComponent } from './index';

describe("A forum's page", () => {
    const { app, server, signIn } = useAccounts([
        { provide: LOAD_FEATURES, useValue: async () => [AddonModForumModule] },
    ]);

    it('has groups and rights also where each answer about them takes longer than anybody waits', async () => {
        server.functions = {
            mod_forum_get_forums_by_courses: () => [
                { id: 12, cmid: 70, course: 7, name: 'Sightings', type: 'general' },
            ],
            mod_forum_get_forum_discussions: () => ({ discussions: [], warnings: [] }),
        };
        const site = await signIn();
        // Then the screen waits for half a second.
        vi.spyOn(site, 'isSilent').mockReturnValue(true);
        const late = async <T>(answer: T): Promise<T> => {
            // 700 ms is beyond the half second that the screen waits, so each load goes on before
            // these answers are there.
            await wait(700);

            return answer;
        };
        // The source begins with groupId 0. Once waitForGroups has these groups and loads again,
        // validating 0 against them has to give 4.
        const groups: Partial<ActivityGroupInfo> = { groups: [{ id: 4, name: 'Herons' }], defaultGroupId: 4 };
        vi.spyOn(CoreGroups.instance, 'getActivityGroupInfo').mockImplementation(() =>
            late(groups as ActivityGroupInfo),
        );
        vi.spyOn(AddonModForum.instance, 'canAddDiscussion').mockImplementation(() =>
            late({ status: true, canpindiscussions: true, cancreateattachment: true }),
        );

        const module = { id: 70, instance: 12, modname: 'forum', name: 'Sightings' } as CourseModuleRecord;
        const show = () => render(app, AddonModForumIndexComponent, { module, courseId: 7 });
        // Rendering inside Angular's zone lets the late answers trigger change detection, as they
        // do in the app.
        const screen = app.injector.get(NgZone).run(show);
        const { instance } = screen;

        // Polled, because the group is set only by a second load that starts after the late
        // answer.
        await expect.poll(() => instance['source']?.groupId, { timeout: 10_000 }).toBe(4);
        // The rights need no second load: the first one passes them to showRights when they come.
        await expect.poll(() => instance['canPin'], { timeout: 10_000 }).toBe(true);
        // Takes the page's listeners off the events and the source.
        screen.destroy();
    });
});
