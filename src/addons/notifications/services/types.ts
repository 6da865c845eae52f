import type { MessageProcessor } from '@addons/messageoutput/services/messageoutput-delegate';

/** A notification as the site sends it. Times are in seconds. */
export interface NotificationMessage {
    id: number;
    useridfrom: number;
    userfromfullname: string;
    useridto: number;
    usertofullname: string;
    subject: string;
    text: string;
    fullmessage: string;
    fullmessageformat: number;
    fullmessagehtml: string;
    smallmessage: string;
    notification: number;

    /** Address of what it is about. */
    contexturl: string | null;
    contexturlname: string | null;
    timecreated: number;

    /** 0 while nobody has read it. */
    timeread: number;

    /** The part of the site that sent it, such as "mod_assign". */
    component?: string;

    /** JSON. */
    customdata?: string;

    /** Newer sites only. */
    iconurl?: string;
}

/** The same, ready for a screen. */
export interface FormattedNotification extends Omit<NotificationMessage, 'customdata'> {
    mobiletext: string;
    orvelacomponent?: string;
    notif: number;
    read: boolean;
    customdata?: Record<string, unknown>;
    courseid?: number;

    /** A picture that belongs to it. */
    imgUrl?: string;
    profileimageurlfrom?: string;
}

/** Whether a way of delivery is used, on older sites apart for people who are on the site and those who aren't. */
export interface NotificationProcessor {
    name: string;
    displayname?: string;
    locked?: boolean;
    lockedmessage?: string;
    enabled?: boolean;
    loggedin?: NotificationState;
    loggedoff?: NotificationState;
}

export interface NotificationState {
    /** End of the preference's name. */
    name: string;
    displayname?: string;
    checked: boolean;
}

/** A kind of notifications that people can choose. */
export interface NotificationKind {
    displayname: string;
    preferencekey: string;
    processors: NotificationProcessor[];

    /** The same, by name. Added by the app. */
    processorsByName?: Record<string, NotificationProcessor>;
}

export interface NotificationsComponent {
    displayname: string;
    notifications: NotificationKind[];
}

export interface NotificationPreferences {
    processors: MessageProcessor[];
    components: NotificationsComponent[];
    disableall: boolean | number;

    // Added by the app.
    enableall?: boolean;
}

export interface UnreadNotificationsCount {
    count: number;
    hasMore: boolean;
}
