import type { StoredUserSummary } from './database/user';

export type { StoredUserSummary };

export interface UserRole {
    roleid: number;
    name: string;
    shortname: string;
    sortorder: number;
}

export interface UserCustomField {
    type: string;
    name: string;
    shortname: string;
    value: string;

    /** The value as people read it, on sites that send it. */
    displayvalue?: string;
}

export interface UserProfileRecord extends StoredUserSummary {
    firstname?: string;
    lastname?: string;
    username?: string;
    email?: string;
    phone1?: string;
    phone2?: string;
    address?: string;
    city?: string;

    /** Its name in the user's language. */
    country?: string;
    url?: string;
    department?: string;
    description?: string;
    descriptionformat?: number;

    /** Separated by commas. */
    interests?: string;
    timezone?: string;
    firstaccess?: number;
    lastaccess?: number;
    profileimageurlsmall?: string;
    customfields?: UserCustomField[];

    // Of profiles in a course.
    lastcourseaccess?: number;
    roles?: UserRole[];
    groups?: { id: number; name: string }[];
}

/** What is known of a person in any case. */
export type UserSummary = StoredUserSummary & Partial<UserProfileRecord>;

export interface ParticipantsResult {
    participants: UserProfileRecord[];
    canLoadMore: boolean;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        user_profile_refreshed: { siteId: string; courseId?: number; userId: number; user?: UserProfileRecord };
    }
}
