/** The owner of comments on entries, and the kind of thing that is commented. */
export const BLOG_COMMENTS = { component: 'blog', area: 'format_blog' } as const;

/** The kind of tagged things that entries are. */
export const BLOG_TAG_AREA = 'core/post';

/** Who can read an entry: its author alone, everybody on the site, or the world. */
export const BLOG_PUBLISH_STATES = ['draft', 'site', 'public'] as const;

export type BlogPublishState = (typeof BLOG_PUBLISH_STATES)[number];

/** The owner of entries that were published elsewhere first. Their address there is their `uniquehash`. */
export const EXTERNAL_BLOG = 'blog_external';

/** By what entries are chosen, in the order in which the site's page takes it. */
export const BLOG_FILTERS = ['userid', 'courseid', 'cmid', 'entryid', 'groupid', 'tagid'] as const;

export type BlogFilterName = (typeof BLOG_FILTERS)[number];
