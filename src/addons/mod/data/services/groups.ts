import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';

/** Whose entries the user can choose to see. */
export async function readGroupInfo(cmId: number): Promise<ActivityGroupInfo> {
    const groupInfo = await CoreGroups.getActivityGroupInfo(cmId);
    const groups = groupInfo.groups.filter(({ id }) => id > 0);

    // What sites say about all participants is wrong where groups see each other.
    return groupInfo.visibleGroups && groups.length
        ? { ...groupInfo, groups, defaultGroupId: groups[0].id }
        : groupInfo;
}
