/*
 * Checks the forum provider and the handlers around it against a fake site. `server.functions`
 * maps web-service names to the functions that answer them, and `network.requests` holds what the
 * app has sent. A test registers its functions, signs in and then calls the real services. Which
 * functions are there when the site's info is fetched decides whether the provider takes the path
 * for new or for old sites. Several tests use forum ids of their own, so that lists cached under
 * one id can't answer for another.
 */
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreEvents } from '@core/singletons/events';
import { CorePromisedValue } from '@core/utils/promised-value';
import { FORUM_SORT_ORDERS } from '@core/site-protocol/forum';
import { useAccounts } from '../../../../testing/unit/account';
import { getDiscussionChoices } from '../classes/discussion-actions';
import { readAsWritten } from '../classes/send-post';
import { getAvailabilityMessage } from './availability';
import { AddonModForum, AddonModForumProvider } from './forum';
import { AddonModForumDiscussionLinkHandler } from './handlers/discussion-link';
import { AddonModForumModuleHandler } from './handlers/module';
import type { ForumDiscussionRecord, ForumPostRecord, ForumRecord } from './types';
import { CoreNavigator } from '@core/services/navigator';

const FORUM = 12;
const NEW_LIST = 'mod_forum_get_forum_discussions';
const OLD_LIST = 'mod_forum_get_forum_discussions_paginated';

describe('Forums', () => {
    const { network, server, signIn } = useAccounts();
    // Two full pages, 40 discussions: the end shows only in a third page that is empty.
    const total = AddonModForumProvider.DISCUSSIONS_PER_PAGE * 2;

    // Gives the bodies of the requests to one function, in the order they were sent. Their values
    // are strings, which is why pages are compared with '0' and '1'.
    const getCalls = (name: string): Record<string, string>[] =>
        network.requests.map(({ body }) => body).filter(({ wsfunction }) => wsfunction === name);
    // Page 0 has discussions 1 to 20, page 1 has 21 to 40, and page 2 is empty.
    const listDiscussions = ({ page }: Record<string, string>) => ({
        discussions: Array.from({ length: total }, (_, index) => ({ discussion: index + 1, userid: 3 })).slice(
            Number(page) * AddonModForumProvider.DISCUSSIONS_PER_PAGE,
            (Number(page) + 1) * AddonModForumProvider.DISCUSSIONS_PER_PAGE,
        ),
    });

    // Puts back the normal answers and drops the functions and requests of the test before. As
    // `functions` becomes a new object, tests must register theirs after this has run.
    beforeEach(() => {
        [network.requests, network.answer, server.functions] = [[], server.answer, {}];
    });

    describe('on a site that sorts discussions', () => {
        beforeEach(async () => {
            // Must come before signing in, so that the site is known to have the function.
            Object.assign(server.functions, { [NEW_LIST]: listDiscussions });
            await signIn();
        });

        test('are read page by page until one is not full', async () => {
            const { discussions, error } = await AddonModForum.getDiscussionsInPages(FORUM, { groupId: 0 });

            expect([discussions.length, error]).toEqual([total, false]);
            // Page 1 is full, so the provider can't know that it is the last and asks for page 2.
            expect(getCalls(NEW_LIST).map(({ page }) => page)).toEqual(['0', '1', '2']);
            // The site would take 0 for a group.
            expect(getCalls(NEW_LIST)[0]).not.toHaveProperty('groupid');
        });

        test('give what they have when a later page fails', async () => {
            // Only the second page fails. The first goes to the normal answer, so there is
            // something to keep.
            network.answer = request => (request.body['page'] === '1' ? { status: 500 } : server.answer(request));
            const { discussions, error } = await AddonModForum.getDiscussionsInPages(FORUM + 1);

            expect([discussions.length, error]).toEqual([AddonModForumProvider.DISCUSSIONS_PER_PAGE, true]);
        });

        test('find each of a thousand discussions without reading them all', async () => {
            // Sorted as the site would sort by creation, newest first: discussion 0 has 9999 and
            // discussion 999 has 9000. They fill 50 pages of 20.
            const all = Array.from({ length: 1000 }, (_, index) => ({ discussion: index, created: 9999 - index }));
            server.functions[NEW_LIST] = ({ page }: Record<string, string>) => ({
                discussions: all.slice(Number(page) * 20, (Number(page) + 1) * 20),
            });

            // Takes the edges of the first two pages, one from the middle and the very last. Each
            // search gets a forum id of its own, so pages cached by one don't shorten the next.
            for (const { discussion, created } of [all[0], all[19], all[20], all[477], all[999]]) {
                const found = await AddonModForum.getDiscussionById(FORUM + discussion, 5, discussion, created);
                expect(found).toMatchObject({ discussion });
            }
            // The searches take 1, 1, 3, 9 and 11 requests, 25 together. Reading page after page
            // would take 1 + 1 + 2 + 24 + 50 = 78.
            expect(getCalls(NEW_LIST).length).toBeLessThan(40);
            // No discussion has the id -1, though its time lies within the list. The search must
            // end once no page is left to look at, and not go round for ever.
            await expect(AddonModForum.getDiscussionById(1, 5, -1, 9500)).rejects.toThrow('Discussion not found');
        });
    });

    test('are as somebody has left them for whoever comes back a minute later', async () => {
        // The state of the fake site: the list is built from it at each request, so a pin shows
        // there only after the write has come in.
        const pinned = new Set<number>();
        Object.assign(server.functions, {
            [NEW_LIST]: () => ({ discussions: [{ discussion: 5, userid: 3, pinned: pinned.has(5) }] }),
            mod_forum_set_pin_state: ({ discussionid }: Record<string, string>) => {
                pinned.add(Number(discussionid));

                return {};
            },
        });
        await signIn();
        const read = async (): Promise<ForumDiscussionRecord> =>
            (await AddonModForum.getDiscussions(FORUM + 2000)).discussions[0];
        const toast = vi.spyOn(CoreDomUtils.instance, 'showToast').mockResolvedValue(undefined as never);
        // Runs the work at once, without the loading dialog.
        const loading = vi.spyOn(CoreDomUtils.instance, 'whileLoading').mockImplementation(run => run());

        // The pin is the first choice for somebody who may pin.
        const [pin] = getDiscussionChoices(await read(), { forumId: FORUM + 2000, cmId: 9, canPin: true });
        await pin.run();
        const isOnline = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        // Without a connection the list can come only from the device, so the pin has to be in the
        // stored list already.
        expect(await read()).toMatchObject({ pinned: true });
        isOnline.mockRestore();
        expect(await read()).toMatchObject({ pinned: true });
        toast.mockRestore();
        loading.mockRestore();
    });

    test.each([{ isOld: false }, { isOld: true }])(
        'are there at once for whoever comes back, as read; on an old site: $isOld',
        async ({ isOld }) => {
            // Each run has its own discussion id, so posts cached in one can't answer in the
            // other.
            const [forum, discussion] = [FORUM + 3000, isOld ? 31 : 30];
            const list = () => ({ discussions: [4, discussion].map(id => ({ discussion: id, numunread: 2 })) });
            // A post of an old site has no `unread`. It lacks `postread` too, and so has to come
            // out as unread.
            const posts = () => ({ posts: [isOld ? { id: 1 } : { id: 1, author: {}, unread: true }] });
            Object.assign(server.functions, {
                [isOld ? OLD_LIST : NEW_LIST]: list,
                [isOld ? 'mod_forum_get_forum_discussion_posts' : 'mod_forum_get_discussion_posts']: posts,
            });
            await signIn();
            const read = async (): Promise<unknown> => [
                (await AddonModForum.getDiscussions(forum)).discussions.map(({ numunread }) => numunread),
                (await AddonModForum.getDiscussionPosts(discussion)).posts.map(({ unread }) => unread),
            ];
            // Two unread posts in each of the two discussions, and one post that is unread.
            expect(await read()).toEqual([[2, 2], [true]]);

            // Emptied so that the check below sees only what `storeAsRead` and the second reading
            // send, which must be nothing.
            network.requests = [];
            await AddonModForum.storeAsRead(forum, discussion);
            // Only the discussion that was read drops to 0; discussion 4 keeps its 2.
            expect(await read()).toEqual([[2, 0], [false]]);
            expect(network.requests).toEqual([]);

            // The list tells of a reply that has come since.
            const { posts: newest } = await AddonModForum.getListedDiscussionPosts(discussion, 1);
            // The list speaks of one unread post while all stored ones are read. That
            // contradiction makes the provider ask the site again, which still answers with an
            // unread one.
            expect(newest.map(({ unread }) => unread)).toEqual([true]);
        },
    );

    test('open at once while the site is slow to count what is left to read', async () => {
        // Works as a gate: later requests wait for it until the test resolves it.
        const counted = new CorePromisedValue<void>();
        // Read anew at each request, so changing the variable changes the next answer of the site.
        let unreadpostscount = 2;
        server.functions['mod_forum_get_forums_by_courses'] = () => [{ id: 1, cmid: 9, unreadpostscount }];
        await signIn();
        // Kept aside, because the replacement below still needs the normal answer once the gate
        // opens.
        const { answer } = server;
        const course = 4000;
        const data = AddonModForumModuleHandler.getData({ id: 9 } as CourseModuleRecord, course);
        await vi.waitFor(() => expect(data.extraBadge).toContain('2'));

        unreadpostscount = 0;
        network.answer = async request => {
            await counted;

            return answer(request);
        };
        CoreEvents.trigger('addon_mod_forum_mark_read', { courseId: course, moduleId: 9, discussionId: 5 });
        // The second request has been sent but hangs at the gate.
        await vi.waitFor(() => expect(getCalls('mod_forum_get_forums_by_courses')).toHaveLength(2));
        // Would not return if it waited for the request that hangs. The badge keeps its old number
        // meanwhile.
        await AddonModForum.getForum(course, 9);
        expect(data.extraBadge).toContain('2');

        counted.resolve();
        // With nothing left to read the badge goes away altogether instead of showing 0.
        await vi.waitFor(() => expect(data.extraBadge).toBeUndefined());
        data.onDestroy?.();
    });

    test.each([
        { canOverride: false, text: 'You can no longer write here' },
        { canOverride: true, text: 'The due date for writing here was' },
    ])('tell nobody who can still write that it is too late: $canOverride', async ({ canOverride, text }) => {
        await signIn();

        // The cutoff of 1000 seconds after the start of 1970 is long past, so the two texts differ
        // by `canOverride` alone.
        expect(getAvailabilityMessage({ cutoffdate: 1000 } as ForumRecord, canOverride)).toContain(text);
    });

    test('are rid of a post that somebody else has deleted, and keep one that the site wants to keep', async () => {
        const post = { id: 5, discussionid: 4 };
        // A variable, since the fake site reads it when it answers: the same call fails in two
        // ways.
        let errorcode = 'invalidrecord';
        server.functions['mod_forum_delete_post'] = () => ({ exception: 'core_exception', errorcode, message: 'No' });
        await signIn();

        // Resolves although the site has answered with an error: a post that isn't there any more
        // counts as deleted.
        await AddonModForum.deletePost(post);
        errorcode = 'nopermissions';
        await expect(AddonModForum.deletePost(post)).rejects.toThrow('No');
    });

    test('give a post that is to be changed in all its languages, also where they show one', async () => {
        const all = '{mlang en}Rain{mlang}{mlang de}Regen{mlang}';
        // Gives all languages only when the request turns the filter off, as a site with a
        // language filter would.
        server.functions['mod_forum_get_discussion_posts'] = ({ orvelawssettingfilter }: Record<string, string>) => ({
            posts: [
                {
                    id: 5,
                    discussionid: 4,
                    author: {},
                    subject: '',
                    message: orvelawssettingfilter === 'false' ? all : 'Rain',
                },
            ],
        });
        await signIn();

        const [post] = (await AddonModForum.getDiscussionPosts(4)).posts;
        expect(await readAsWritten(post)).toMatchObject({ message: all });
        // Reading the post as written must not leave its text in the cache, or the discussion
        // would now show both languages with their tags.
        expect((await AddonModForum.getDiscussionPosts(4)).posts).toMatchObject([{ message: 'Rain' }]);
    });

    test('have what somebody has written and changed when the connection ends right after it', async () => {
        const post = { id: 1, discussionid: 6, subject: 'Heron', message: 'Grey', author: {} } as ForumPostRecord;
        Object.assign(server.functions, {
            mod_forum_get_discussion_posts: () => ({ posts: [post] }),
            mod_forum_add_discussion_post: () => ({ postid: 2, post: { ...post, id: 2, message: 'White' } }),
            mod_forum_update_discussion_post: () => ({ status: true }),
        });
        await signIn();
        // Puts the discussion into the cache; there has to be a stored copy for the reply and the
        // change to go into.
        await AddonModForum.getDiscussionPosts(6);

        await AddonModForum.replyPostOnline(1, 6, 'Heron', 'White', {});
        await AddonModForum.updatePost(post, 'Heron & egret', 'Blue', {});
        const offline = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        // Both writes show without a connection. The subject is stored escaped, as the site would
        // give it, and the reply stands after the post that was there.
        expect((await AddonModForum.getDiscussionPosts(6)).posts).toMatchObject([
            { id: 1, subject: 'Heron &amp; egret', message: 'Blue' },
            { id: 2, subject: 'Heron', message: 'White' },
        ]);
        offline.mockRestore();
    });

    test('keep the pictures of a text that is changed', async () => {
        const area = `${server.url}/webservice/pluginfile.php/70/mod_forum/post/5`;
        // The text as the app has it, with the picture under an address of the web service.
        const post = { id: 5, discussionid: 9, message: `<img src="${area}/a%20heron.jpg">` } as ForumPostRecord;
        server.functions['mod_forum_update_discussion_post'] = () => ({ status: true });
        await signIn();

        await AddonModForum.updatePost(post, 'Heron', `${post.message}<p>It flew.</p>`, {});
        // The address has to go back as the placeholder that the site stores, with the file name
        // still encoded. Text added by the user stays as it is.
        expect(getCalls('mod_forum_update_discussion_post')).toMatchObject([
            { message: '<img src="@@PLUGINFILE@@/a%20heron.jpg"><p>It flew.</p>' },
        ]);
    });

    describe('on an old site', () => {
        beforeEach(async () => {
            Object.assign(server.functions, {
                [OLD_LIST]: listDiscussions,
                // The shape of old answers: flat author fields, `parent` instead of `parentid`,
                // and `postread` instead of `unread`.
                mod_forum_get_forum_discussion_posts: () => ({
                    posts: [
                        { id: 1, discussion: 9, parent: 0, userid: 4, created: 100, canreply: true, postread: true },
                        { id: 2, discussion: 9, parent: 1, userid: 3, created: 200, groupname: 'Herons' },
                    ],
                }),
            });
            await signIn();
        });

        test('have one order only', async () => {
            expect(AddonModForum.getAvailableSortOrders()).toHaveLength(1);
            // The first page is full with 20 of 40, so more can be loaded.
            expect((await AddonModForum.getDiscussions(FORUM)).canLoadMore).toBe(true);
            expect(getCalls(OLD_LIST)).toMatchObject([{ sortby: 'timemodified', sortdirection: 'DESC' }]);

            const sortOrder = FORUM_SORT_ORDERS.CREATED_ASC;
            // Another order is refused instead of giving a list that is sorted differently from
            // what was asked.
            await expect(AddonModForum.getDiscussions(FORUM, { sortOrder })).rejects.toThrow('Sorting not supported');
        });

        test('have posts like all others', async () => {
            const { posts } = await AddonModForum.getDiscussionPosts(9);

            // Parent 0 becomes a post without a parent, a missing `postread` counts as unread, and
            // the group's name becomes a list with one group.
            expect(posts).toMatchObject([
                { id: 1, discussionid: 9, hasparent: false, unread: false, capabilities: { reply: true }, tags: [] },
                { id: 2, parentid: 1, hasparent: true, unread: true, author: { id: 3, groups: [{ name: 'Herons' }] } },
            ]);
        });

        test('open in the browser by a link, as nobody knows their forum', async () => {
            const site = CoreSites.getRequiredCurrentSite();
            const open = vi.spyOn(site, 'openInBrowserWithAutoLogin').mockResolvedValue();
            const [{ action }] = AddonModForumDiscussionLinkHandler.getActions([], '/mod/forum/discuss.php?d=9', {
                d: '9',
            });
            await action();

            expect(open).toHaveBeenCalledWith(`${site.getURL()}/mod/forum/discuss.php?d=9`);
            open.mockRestore();
        });

        test('are known without a connection after the site has become newer', async () => {
            // Fills the cache through the old function, while the site still lacks the new one.
            await AddonModForum.getDiscussions(FORUM);
            server.functions[NEW_LIST] = listDiscussions;
            const site = CoreSites.getRequiredCurrentSite();
            // Makes the app learn of the new function; registering it on the server alone would
            // change nothing for the provider.
            site.setInfo(await site.fetchSiteInfo());

            network.answer = () => undefined;
            const offline = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
            const options = { readingStrategy: ReadingStrategy.PREFER_CACHE };
            // The new function has nothing stored and gets no answer, so these discussions can
            // come only from what the old one has left.
            expect((await AddonModForum.getDiscussions(FORUM, options)).discussions).not.toHaveLength(0);
            offline.mockRestore();
        });
    });

    test.each<{ url: string; params: Record<string, number> }>([
        { url: '/mod/forum/discuss.php?d=5#p12', params: { postId: 12 } },
        { url: '/mod/forum/discuss.php?d=5&parent=7', params: { parent: 7 } },
    ])('A link to $url leads to the post', async ({ url, params }) => {
        Object.assign(server.functions, {
            // The link holds just the discussion's id. The forum and the course come from the
            // answer with the posts, and the course module from the second call.
            mod_forum_get_discussion_posts: () => ({ posts: [], forumid: FORUM, courseid: 7 }),
            core_course_get_course_module_by_instance: () => ({ cm: { id: 50, course: 7 } }),
        });
        await signIn();
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);

        // The handler gets the parameters as strings, with an empty one where the link has no
        // parent.
        const [{ action }] = AddonModForumDiscussionLinkHandler.getActions([], url, {
            d: '5',
            parent: String(params['parent'] ?? ''),
        });
        await action();

        // The path is made of the course 7, the module 50 and the discussion 5. The post travels
        // as a parameter.
        expect(navigate).toHaveBeenCalledWith('mod_forum/7/50/5', { params: expect.objectContaining(params) });
        navigate.mockRestore();
    });
});
