import type { DatabaseAccessInfo, DatabaseActivity, DatabaseEntry } from './types';

/** What an entry of a list or page can show or offer, by the names that stand in templates. */
export function getActions(
    { approval, comments }: DatabaseActivity,
    { canapprove }: DatabaseAccessInfo,
    { approved, canmanageentry, deleted, id }: DatabaseEntry,
    isInList: boolean,
): Record<string, boolean> {
    // What only the device has can't be approved: the site gives it a new id.
    const canApprove = !!approval && canapprove && !deleted && id > 0;

    return {
        add: false,
        delcheck: false,
        export: false,
        more: true,
        moreurl: true,
        user: true,
        userpicture: true,
        timeadded: true,
        timemodified: true,
        tags: true,
        edit: canmanageentry && !deleted,
        delete: canmanageentry,
        approve: canApprove && !approved,
        disapprove: canApprove && approved,
        approvalstatus: !!approval,
        comments: !!comments && id > 0,
        actionsmenu: canmanageentry || canApprove || isInList,
    };
}
