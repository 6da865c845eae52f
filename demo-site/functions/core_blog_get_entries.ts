/*
 * Returns blog entries that pass the given filters, page by page. getPosts supplies the posts for
 * this call, the tests narrow them down, and the slice for the page is turned into records.
 * Entries from another blog go through the same path and differ only in their module and unique
 * hash.
 */
import { BLOG_FILTERS, EXTERNAL_BLOG } from '../../src/core/site-protocol/blog';
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import { getPosts, type BlogPost } from '../content/blog';
import { defineFunction } from '../kit/function';
import { describeTags, getTag, tagRecord } from '../kit/tags';
import { int, list, oneOf, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        filters: list({ name: oneOf(...BLOG_FILTERS, 'tag', 'search'), value: text() }).default([]),
        page: int().default(0),
        perpage: int().default(10),
    },
    answer: {
        entries: list({
            id: int(),
            module: text(),
            userid: int(),
            courseid: int(),
            groupid: int(),
            moduleid: int(),
            coursemoduleid: int(),
            subject: text(),
            summary: text(),
            summaryformat: int(),
            uniquehash: text(),
            publishstate: text(),
            created: int(),
            lastmodified: int(),
            usermodified: int(),
            tags: list(tagRecord),
        }),
        totalentries: int(),
        warnings: warnings(),
    },
    run({ filters, page, perpage }, call) {
        const { site } = call;
        // Has one test for each filter name. A name that is added to the parameter needs a test
        // here, or calling it fails. Values arrive as text, so ids are converted before they are
        // compared. Entries belong to no group, so groupid matches none. Tag names are compared
        // without regard to case, while search looks for the exact letters in the subject.
        const tests: Record<string, (post: BlogPost, value: string) => boolean> = {
            userid: ({ user }, value) => user === Number(value),
            courseid: ({ course }, value) => course === Number(value),
            cmid: ({ module }, value) => module === Number(value),
            entryid: ({ id }, value) => id === Number(value),
            groupid: () => false,
            tagid: ({ tags }, value) => tags.some(tag => getTag(site, tag).id === Number(value)),
            tag: ({ tags }, value) => tags.some(tag => tag.toLowerCase() === value.toLowerCase()),
            search: ({ subject }, value) => subject.includes(value),
        };
        // A post has to pass all the filters: a userid and a tag together find only that user's
        // posts with that tag. Without filters every post passes.
        const found = getPosts(call).filter(post => filters.every(({ name, value }) => tests[name](post, value)));

        // Pages count from 0, so page 1 with 10 per page takes the posts at 10 to 19. totalentries
        // counts the posts before this cut, which lets the caller see whether more pages follow.
        return {
            entries: found.slice(page * perpage, (page + 1) * perpage).map(post => ({
                id: post.id,
                module: post.origin ? EXTERNAL_BLOG : 'blog',
                userid: post.user,
                courseid: post.course,
                groupid: 0,
                moduleid: 0,
                coursemoduleid: post.module,
                subject: call.html(post.subject),
                summary: call.html(post.summary),
                summaryformat: CoreTextFormat.FORMAT_HTML,
                uniquehash: post.origin ?? '',
                publishstate: post.state,
                created: post.created,
                lastmodified: post.created,
                usermodified: post.user,
                tags: describeTags(site, post.tags, post.id),
            })),
            totalentries: found.length,
            warnings: [],
        };
    },
});
