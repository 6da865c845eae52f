/*
 * Turns the parts of a wiki into sorted entries with names to show. Groups and people are looked
 * up first, and sorting comes last because it compares the finished names.
 */
import { CoreError } from '@core/classes/errors/error';
import { CoreUser } from '@core/features/user/services/user';
import { CoreGroups } from '@core/services/groups';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import type { WikiRecord, WikiSubwiki, WikiSubwikiListEntry } from '../services/types';

/** Names the parts of a wiki by the people or groups whose they are: everybody's first, then groups, then people by name. */
export async function readSubwikiList(wiki: WikiRecord, subwikis: WikiSubwiki[]): Promise<WikiSubwikiListEntry[]> {
    // Without their names the wiki can be read all the same.
    const info = await ignoreErrors(CoreGroups.getActivityGroupInfo(wiki.coursemodule));
    const groups = info?.groups ?? [];
    // If the groups couldn't be read, info is undefined and the check is passed over.
    if (info?.separateGroups && !groups.length && !info.canAccessAllGroups) {
        throw new CoreError(Translate.instant('addon.mod_wiki.cannotviewpage'));
    }

    // Group 0, or a group that isn't in the list, gets the text for "not in a group".
    const getGroup = (id: number): string =>
        (id ? groups.find(group => group.id === id)?.name : '') || Translate.instant('addon.mod_wiki.notingroup');
    await ignoreErrors(
        CoreUser.meet(
            subwikis.map(({ userid }) => userid),
            wiki.course,
        ),
    );
    const entries = await Promise.all(
        subwikis.map(async (subwiki): Promise<WikiSubwikiListEntry> => {
            const { userid, groupid } = subwiki;
            if (!userid) {
                return { subwiki, name: groupid ? getGroup(groupid) : Translate.instant('core.allparticipants') };
            }

            const name = await CoreUser.getUserFullNameWithDefault(userid, wiki.course);

            // A person's part in group 3, called "Red", becomes "Full Name (Red)".
            return { subwiki, name: groupid ? `${name} (${getGroup(groupid)})` : name };
        }),
    );

    return entries.sort(
        (first, second) => getRank(first.subwiki) - getRank(second.subwiki) || first.name.localeCompare(second.name),
    );
}

/**
 * A part with userid 5 and groupid 3 ranks 2, among the people. Equal ranks subtract to 0, which
 * lets the names decide.
 */
const getRank = ({ userid, groupid }: WikiSubwiki): number => (userid ? 2 : groupid ? 1 : 0);
