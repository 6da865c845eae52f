import { AddonModAssignSubmissionStatusValues } from '@core/site-protocol/assign';
import { isBlindMarking } from './rules';
import type {
    AssignParticipantRecord,
    AssignParticipantSubmission,
    AssignRecord,
    AssignSubmissionRecord,
} from './types';

/** The graders' list: a row for each participant, with what they or their team have handed in. */
export function getParticipantSubmissions(
    assign: AssignRecord,
    submissions: AssignSubmissionRecord[],
    participants: AssignParticipantRecord[],
): AssignParticipantSubmission[] {
    const isBlind = isBlindMarking(assign);
    const isOfTeam = !!assign.teamsubmission;
    const byOwner = new Map<number, AssignSubmissionRecord>();

    for (const submission of submissions) {
        const { userid, blindid = 0, groupid = 0 } = submission;
        const owner = isOfTeam ? groupid : userid || blindid;

        if (!(isOfTeam && userid) && !byOwner.has(owner)) {
            byOwner.set(owner, submission);
        }
    }

    return participants.map(participant => {
        const { id, fullname, profileimageurl, submitted, groups, groupname } = participant;
        const groupid = getTeamId(participant);
        const status = submitted ? AddonModAssignSubmissionStatusValues.SUBMITTED : undefined;
        const person = isBlind
            ? { blindid: id }
            : { userid: id, userfullname: fullname, userprofileimageurl: profileimageurl };

        return {
            ...(byOwner.get(isOfTeam ? groupid : id) ?? { ...createEmptySubmission(status), groupid }),
            submitid: id,
            ...person,
            manyGroups: !!groups && groups.length > 1,
            noGroups: groups?.length === 0,
            ...(groupname ? { groupid: participant.groupid, groupname } : {}),
        };
    });
}

/** 0 for the default team: whoever is in several groups belongs to it, too. */
export function getTeamId({ groupid, groups = [] }: Partial<AssignParticipantRecord> = {}): number {
    return groupid ?? (groups.length === 1 ? groups[0].id : 0);
}

export function createEmptySubmission(
    status: string = AddonModAssignSubmissionStatusValues.NEW,
): AssignSubmissionRecord {
    return { id: 0, userid: 0, attemptnumber: 0, timecreated: 0, timemodified: 0, status, plugins: [] };
}
