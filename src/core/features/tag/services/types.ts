export type { TagItem } from '@core/site-protocol/tag';

/** The things of one kind that have a tag. */
export interface TagIndexArea {
    /** Id of the kind. */
    ta: number;
    component: string;
    itemtype: string;

    /** A page of them, drawn by the site. */
    content: string;

    /** Not empty when there are more pages. */
    nextpageurl?: string;
}

export interface TagCloudTag {
    name: string;

    /** The site's page of the tag. */
    viewurl: string;
    flag?: boolean;
    isstandard: boolean;
    count: number;

    /** From 0 to 20, by how often it is used. */
    size: number;
}

export interface TagCloud {
    tags: TagCloudTag[];
    tagscount: number;

    /** All that were found, also those beyond the limit. */
    totalcount: number;
}

/** Tags that belong together. */
export interface TagCollection {
    id: number;
    name: string;
    isdefault: boolean;
    component: string | null;
    sortorder: number;
    searchable: boolean;
    customurl: string | null;
}

/** One thing of the list in which a site shows most kinds of things with a tag. */
export interface TagFeedItem {
    heading: string;
    url?: string;
    details?: string;
    pictureUrl?: string;

    /** The picture is somebody's portrait, else an icon. */
    isPortrait?: boolean;
}
