/** By this a site switches tags off in the app. */
export const TAG_FEATURE = 'NoDelegate_CoreTag';

/** The refusal of a tag that nothing has. */
export const NO_TAGS_FOUND = 'notagsfound';

/** Classes of the list in which a site shows most kinds of things with a tag. */
export const TAG_FEED_CLASSES = {
    list: 'tag_feed',
    picture: 'itemimage',
    heading: 'media-heading',
    details: 'muted',
} as const;

/** One tag of something, as the site's answers list it. */
export interface TagItem {
    id: number;

    /** Of the tag on this thing. */
    taginstanceid: number;
    flag: number;
    isstandard: boolean;

    /** As people read it. */
    rawname: string;
    name: string;
    tagcollid?: number;
    taginstancecontextid?: number;
}
