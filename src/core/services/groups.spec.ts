/*
 * Checks CoreGroups against a fake site whose functions answer from `mode`, `allowed` and the
 * course and user they are asked for. Tests change these variables between calls and count
 * `network.requests`, which shows whether an answer came from the site or from the cache. The
 * account stays signed in for all tests, so each one takes a new activity id to start without
 * cached answers.
 */
import type { CoreSite } from '@core/classes/site/site';
import { useAccounts } from '../../testing/unit/account';
import { type ActivityGroupInfo, CoreGroups, CoreGroupsProvider } from './groups';

describe('CoreGroups', () => {
    const { network, server, signIn } = useAccounts();
    const red = { id: 7, name: 'Red' };
    const blue = { id: 8, name: 'Blue' };
    const all = { id: 0, name: 'All participants' };
    let site: CoreSite;
    /** What the site answers for the activity of a test. */
    let mode: number | undefined;
    let allowed: object;
    let cmId = 0;

    beforeAll(async () => {
        // Reads `mode` at the time of the call, so a test can change it after this setup.
        server.functions.core_group_get_activity_groupmode = () => ({ groupmode: mode });
        server.functions.core_group_get_activity_allowed_groups = () => allowed;
        // The id tells who was asked about: course 2 and user 3 give 2 * 10 + 3 = 23. The course
        // arrives as a string, hence the '5', which gets an answer without groups.
        server.functions.core_group_get_course_user_groups = ({ courseid, userid }) =>
            courseid === '5' ? {} : { groups: [{ id: Number(courseid) * 10 + Number(userid), name: 'Own' }] };
        site = await signIn();
    });
    beforeEach(() => {
        cmId++;
        network.requests = [];
    });

    const { SEPARATEGROUPS, VISIBLEGROUPS } = CoreGroupsProvider;

    // `first` is the group to select: 0 where all participants are offered, else the id of the
    // first group, and 0 again without groups. `seesAll` is the site's own flag, so it stays false
    // for visible groups although they offer everyone.
    it.each([
        { is: 'without groups', groupmode: 0, answer: {}, groups: [], first: 0, seesAll: false },
        {
            is: 'separate',
            groupmode: SEPARATEGROUPS,
            answer: { groups: [red, blue] },
            groups: [red, blue],
            first: 7,
            seesAll: false,
        },
        {
            is: 'separate, for a teacher',
            groupmode: SEPARATEGROUPS,
            answer: { groups: [red, blue], canaccessallgroups: true },
            groups: [all, red, blue],
            first: 0,
            seesAll: true,
        },
        {
            is: 'visible',
            groupmode: VISIBLEGROUPS,
            answer: { groups: [red] },
            groups: [all, red],
            first: 0,
            seesAll: false,
        },
        {
            is: 'visible, but there are none',
            groupmode: VISIBLEGROUPS,
            answer: { groups: [] },
            groups: [],
            first: 0,
            seesAll: false,
        },
    ])('offers the groups of an activity that is $is', async ({ groupmode, answer, groups, first, seesAll }) => {
        mode = groupmode;
        allowed = answer;

        expect(await CoreGroups.getActivityGroupInfo(cmId)).toEqual({
            groups,
            defaultGroupId: first,
            canAccessAllGroups: seesAll,
            separateGroups: groupmode === SEPARATEGROUPS,
            visibleGroups: groupmode === VISIBLEGROUPS,
        });
        // Mode 0 makes the second request, for the allowed groups, needless.
        expect(network.requests).toHaveLength(groupmode ? 2 : 1);
    });

    it('asks again after an invalidation, and accepts no old answer when told so', async () => {
        mode = SEPARATEGROUPS;
        allowed = { groups: [red] };
        await CoreGroups.getActivityGroupInfo(cmId);
        await CoreGroups.getActivityGroupInfo(cmId);
        expect(network.requests).toHaveLength(2);

        await CoreGroups.invalidateActivityGroupInfo(cmId);
        allowed = { groups: [blue] };
        expect((await CoreGroups.getActivityGroupInfo(cmId)).groups).toEqual([blue]);

        // From here on the site gives no answer, so groups that still turn up come from the cache.
        network.answer = () => undefined;
        expect((await CoreGroups.getActivityGroupInfo(cmId)).groups).toEqual([blue]);
        await expect(CoreGroups.getActivityGroupInfo(cmId, true, undefined, undefined, true)).rejects.toThrow();
        expect(await CoreGroups.activityHasGroups(cmId, undefined, true)).toBe(false);
        // Nothing is cached for this id, and an unknown mode counts as no groups.
        expect(await CoreGroups.getActivityAllowedGroupsIfEnabled(cmId + 1000)).toEqual({ groups: [] });
        network.answer = server.answer;
    });

    it('fails when the site leaves out what was asked for', async () => {
        mode = undefined;
        allowed = {};

        await expect(CoreGroups.getActivityGroupMode(cmId)).rejects.toThrow('Activity group mode not found.');
        await expect(CoreGroups.getActivityAllowedGroups(cmId)).rejects.toThrow('Activity allowed groups not found.');
        await expect(CoreGroups.getUserGroupsInCourse(5)).rejects.toThrow('User groups in course not found.');
    });

    it('finds the groups of a user in some or all courses', async () => {
        const getIds = async (groups: Promise<{ id: number }[]>) => (await groups).map(({ id }) => id);

        expect(await getIds(CoreGroups.getUserGroups([{ id: 2 }, 1]))).toEqual([23, 13]);
        expect(await getIds(CoreGroups.getUserGroups([1], undefined, 4))).toEqual([14]);
        expect(await getIds(CoreGroups.getAllUserGroups())).toEqual([3]);
        // One each for courses 2 and 1, one for user 4 in course 1, and one for course 0, which
        // means all courses.
        expect(network.requests).toHaveLength(4);

        await CoreGroups.invalidateAllUserGroups();
        await CoreGroups.invalidateUserGroups([{ id: 2 }]);
        await CoreGroups.getUserGroups([0, 1, 2]);
        // Only courses 0 and 2 were invalidated, so course 1 adds no request: 4 + 2 = 6.
        expect(network.requests).toHaveLength(6);

        // This version is below 3.6, where invalidating drops the entries of all courses, so all
        // three are asked for again: 6 + 3 = 9.
        site.infos!.version = '2018051700';
        await CoreGroups.invalidateAllUserGroups();
        await CoreGroups.getUserGroups([0, 1, 2]);
        expect(network.requests).toHaveLength(9);
    });

    it.each([
        [7, 7],
        ['8' as unknown as number, '8'],
        [9, 5],
        [0, 5],
        [undefined, 5],
        [-1, 5],
    ])('takes the group %s for %s', (groupId, expected) => {
        // No group has the id 5, so it can only come from the default. The id 0 gets it too,
        // although it is in the list, and '8' comes back as the string it was.
        const info = { groups: [all, red, blue], defaultGroupId: 5 } as ActivityGroupInfo;

        expect(CoreGroups.validateGroupId(groupId, info)).toBe(expected);
    });
});
