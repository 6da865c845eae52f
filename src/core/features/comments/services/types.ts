/** What is commented on, in the site's words. */
export type CommentItem = {
    contextlevel: string;
    instanceid: number;

    /** The plug-in of the site that the comments belong to. */
    component: string;
    itemid: number;
    area: string;
};

export interface CommentEntry {
    id: number;

    /** HTML. */
    content: string;

    /** Seconds. */
    timecreated: number;
    userid: number;
    fullname: string;
    profileimageurl?: string;

    /** The user may delete it. */
    delete?: boolean;
}

export interface CommentsListAnswer {
    comments: CommentEntry[];

    /** Of all pages. Older sites don't tell. */
    count?: number;

    /** The user may write one. */
    canpost?: boolean;
}

export interface CommentsCountChangedData {
    contextLevel: string;
    instanceId: number;
    component: string;
    itemId: number;
    area: string;
    countChange: number;
}

export interface CommentsSyncedEventData {
    contextLevel: string;
    instanceId: number;
    componentName: string;
    itemId: number;
    area: string;
    warnings: string[];
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        core_comments_count_changed: CommentsCountChangedData;
        core_comments_refresh_comments: { contextLevel: string; instanceId: number };
        core_comments_autom_synced: CommentsSyncedEventData & { syncId: string; siteId: string };
    }
}
