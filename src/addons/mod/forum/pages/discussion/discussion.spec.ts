/*
 * Tests the discussion page against a fake site whose web service functions are plain callbacks. A
 * test sets the server's functions, signs in, navigates so that the ids are in the query, renders
 * the page and waits until its posts are there. It then calls the page's protected and private
 * members by bracket access instead of clicking. Many callbacks read variables of the test, so
 * changing those later plays the part of other people who write on the site.
 */
import { Component } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreChoiceMenuComponent } from '@core/components/choice-menu/choice-menu';
import { CoreRatingModule } from '@core/features/rating/rating.feature';
import { CoreFile } from '@core/services/file';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { openFiles } from '../../../../../testing/unit/files';
import { renderPage } from '../../../../../testing/unit/render';
import { AddonModForumModule } from '../../forum.feature';
import { AddonModForum } from '../../services/forum';
import { AddonModForumOffline } from '../../services/forum-offline';
import type { ForumAccessInformation } from '../../services/types';
import { AddonModForumDiscussionPage } from './discussion';

@Component({ template: '' })
class AnyPage {}

describe('An open discussion', () => {
    // The wildcard route accepts any address, so the tests can pass the ids as query parameters
    // without the real routes of the forum.
    const { app, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonModForumModule, CoreRatingModule] },
    ]);

    // Spies on shared instances such as CoreNetwork would otherwise reach into the next test.
    afterEach(() => vi.restoreAllMocks());

    it('can be answered after the last date by who may, also while a slow site is asked for that', async () => {
        const capabilities = { reply: true };
        const author = { id: 40, fullname: 'Mia' };
        const post = {
            id: 1,
            discussionid: 3,
            subject: 'Herons',
            message: 'Two',
            author,
            capabilities,
            timecreated: 5,
        };
        server.functions = {
            // The cutoff date of 1000 is long past, so answering depends on the right to override
            // it.
            mod_forum_get_forums_by_courses: () => [
                { id: 12, cmid: 70, course: 7, name: 'Sightings', type: 'general', cutoffdate: 1000 },
            ],
            mod_forum_get_discussion_posts: () => ({ posts: [post], warnings: [] }),
        };
        const site = await signIn();
        // Then the screen waits for half a second.
        vi.spyOn(site, 'isSilent').mockReturnValue(true);
        // One of the two requests for rights fails outright. The other one must still count when
        // it arrives.
        vi.spyOn(AddonModForum.instance, 'canAddDiscussion').mockRejectedValue(new Error('No'));
        // Keeps the resolver of the latest request, so the test decides when the site answers.
        let answer!: (access: ForumAccessInformation) => void;
        vi.spyOn(AddonModForum.instance, 'getAccessInformation').mockImplementation(
            () => new Promise(resolve => (answer = resolve)),
        );
        await Router.navigateByUrl('/talk?courseId=7&cmId=70&discussionId=3');

        const page = renderPage(app, AddonModForumDiscussionPage);
        const canReply = (): boolean => page.instance['canReply'](page.instance['startingPost']!);
        await vi.waitFor(() => expect(page.instance['startingPost']).toBeDefined(), { timeout: 10_000 });
        // The posts are shown although the access information is still pending, and until it is
        // known the passed date closes the discussion.
        expect(canReply()).toBe(false);
        answer({ cancanoverridecutoff: true });
        await vi.waitFor(() => expect(canReply()).toBe(true));

        // The refresh asks for the rights again, and this second request stays unanswered. The
        // page has to go on with the rights it was told before.
        await page.instance['loader'].refresh();
        expect(canReply()).toBe(true);
        page.destroy();
    });

    it('offers to edit and delete posts on older sites, which tell of these rights only for a single post', async () => {
        // The older function returns flat posts, with the author's id and name beside the text.
        const old = { discussion: 3, created: 5, message: 'Two', userfullname: 'Mia', canreply: true, postread: true };
        const rights = { reply: true, edit: true, delete: false };
        server.functions = {
            mod_forum_get_forums_by_courses: () => [{ id: 12, cmid: 70, course: 7, name: 'Q', type: 'single' }],
            mod_forum_get_forum_discussion_posts: () => ({
                posts: [
                    { ...old, id: 1, parent: 0, userid: 40, subject: 'Herons' },
                    { ...old, id: 2, parent: 1, userid: 3, subject: 'Re: Herons' },
                ],
            }),
            // Neither right holds for posts in general, so a menu can come only from the rights of
            // a single post.
            mod_forum_get_forum_access_information: () => ({ caneditanypost: false, candeleteanypost: false }),
            mod_forum_get_discussion_post: ({ postid }) => ({ post: { id: Number(postid), capabilities: rights } }),
            mod_forum_update_discussion_post: () => ({ status: true }),
        };
        await signIn();
        await Router.navigateByUrl('/talk?courseId=7&cmId=70&discussionId=3');
        const page = renderPage(app, AddonModForumDiscussionPage);
        const { instance } = page;
        // Two posts were sent, but the starting post is kept apart from this list.
        await vi.waitFor(() => expect(instance['posts']).toHaveLength(1), { timeout: 10_000 });
        const [own] = instance['posts'];
        // Makes the answer the user's own, whatever id the test account has. The starting post
        // still belongs to user 40.
        own.author.id = CoreSites.getCurrentSiteUserId();
        // Waits for the access information: without it the page can't rule out a menu on somebody
        // else's post.
        await vi.waitFor(() => expect(instance['hasPostMenu'](instance['startingPost']!)).toBe(false));
        // Nothing is known yet about this post, so the menu is offered first and its rights are
        // read on opening.
        expect(instance['hasPostMenu'](own)).toBe(true);

        const open = vi.spyOn(CoreChoiceMenuComponent, 'open').mockResolvedValue();
        await instance['openPostMenu'](undefined, own);
        // An array has to match in length too, so this also proves that deleting, which the site
        // refused, isn't offered.
        expect(open.mock.lastCall?.[1]).toMatchObject([{ label: 'addon.mod_forum.edit' }]);
        open.mockRestore();
        page.destroy();
    });

    /** Opens the form of a reply that waits. Then the site gets the reply, and the page has not reloaded yet. */
    async function editWhileSent() {
        const update = vi.fn(() => ({ status: true }));
        const post = { discussionid: 3, subject: 'Herons', capabilities: { reply: true, edit: true }, timecreated: 5 };
        // The callback below returns this very array, so a post pushed later is part of the next
        // answer.
        const posts: object[] = [{ ...post, id: 1, message: 'Two', author: { id: 40 } }];
        server.functions = {
            mod_forum_get_forums_by_courses: () => [
                { id: 12, cmid: 70, course: 7, name: 'Sightings', type: 'general' },
            ],
            mod_forum_get_discussion_posts: () => ({ posts, warnings: [] }),
            mod_forum_update_discussion_post: update,
        };
        const site = await signIn();
        await openFiles(app);
        // Stores the reply with a file on the device, where it waits as an answer to post 1.
        const row = await AddonModForumOffline.replyPost({
            ...{ postid: 1, discussionid: 3, forumid: 12, name: 'Sightings', courseid: 7 },
            ...{ subject: 'Herons', message: 'Three', files: [await CoreFile.writeFile('tmp/heron.txt', 'Grey')] },
        });
        // Offline, the sync at the start of the page's read can't send the reply before the form
        // is open.
        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        await Router.navigateByUrl('/talk?courseId=7&cmId=70&discussionId=3');
        const page = renderPage(app, AddonModForumDiscussionPage);
        const { instance } = page;
        // The one entry is the waiting reply, as the site has just the starting post so far.
        await vi.waitFor(() => expect(instance['posts']).toHaveLength(1), { timeout: 10_000 });
        // Opens the form on the waiting reply. The new text makes it differ from the stored
        // version.
        await instance['edit'](instance['posts'][0]);
        instance['form']!.draft.message = 'Four';

        const attachments = [{ filename: 'heron.txt', fileurl: `${site.getURL()}/heron.txt` }];
        // Plays the sending by hand: the reply appears on the site as post 2 with its file, and
        // the waiting row goes. The form still points at that row.
        posts.push({ ...post, id: 2, parentid: 1, message: 'Three', author: { id: site.getUserId() }, attachments });
        await AddonModForumOffline.delete(row);
        connection.mockRestore();

        return { attachments, instance, page, update };
    }

    it('changes the post, and adds no second one, when a reply is saved that was sent meanwhile', async () => {
        const { instance, page, update } = await editWhileSent();

        expect(await instance['send']()).toBe(true);
        // The form held a waiting reply, yet the text goes to post 2 as an update. The mock has
        // exactly one call.
        expect(update.mock.calls).toMatchObject([[{ postid: '2', message: 'Four' }, {}]]);
        // No row may be left behind, or it would be sent later as another answer.
        expect(await AddonModForumOffline.getDiscussionReplies(3)).toEqual([]);
        page.destroy();
    });

    it('goes on with the files of an answer that was sent while it was being changed', async () => {
        const { attachments, instance, page } = await editWhileSent();

        await instance['loader'].refresh();
        // After the reload the form belongs to post 2. The new text is kept, while the local file
        // has given way to the site's attachment.
        expect(instance['form']).toMatchObject({ post: { id: 2 }, draft: { message: 'Four', files: attachments } });
        page.destroy();
    });

    it.each([
        { title: 'somebody has rewritten an answer to it', change: { 1: 'Rewritten' }, unseen: 'Rewritten' },
        { title: 'somebody has added an answer to it', change: { 4: 'New' }, unseen: 'New' },
        { title: 'only other posts have changed', change: { 2: 'Other' }, unseen: undefined },
    ])('deletes a post with nothing that the user hasn’t seen, if $title', async ({ change, unseen }) => {
        // The keys are added to 20 to make the ids. Post 23 answers 21, and a new 24 would answer
        // 23, so both are below 21; post 22 stands beside it.
        const texts: Record<number, string> = { 0: 'Two', 1: 'Three', 2: 'Four', 3: 'Five' };
        const parents: Record<number, number> = { 1: 0, 2: 0, 3: 1, 4: 3 };
        const remove = vi.fn(() => ({ status: true }));
        server.functions = {
            mod_forum_get_forums_by_courses: () => [{ id: 12, cmid: 70, course: 7, name: 'Q', type: 'general' }],
            mod_forum_get_discussion_posts: () => ({
                posts: Object.entries(texts).map(([index, message]) => ({
                    ...{ id: 20 + Number(index), discussionid: 3, subject: 'Herons', message, timecreated: 5 },
                    ...{ author: { id: 40 }, capabilities: { delete: true } },
                    parentid: index in parents ? 20 + parents[Number(index)] : undefined,
                })),
                warnings: [],
            }),
            mod_forum_delete_post: remove,
        };
        await signIn();
        await Router.navigateByUrl('/talk?courseId=7&cmId=70&discussionId=3');
        const page = renderPage(app, AddonModForumDiscussionPage);
        const { instance } = page;
        // Four posts less the starting one.
        await vi.waitFor(() => expect(instance['posts']).toHaveLength(3), { timeout: 10_000 });
        vi.spyOn(CoreDomUtils.instance, 'showDeleteConfirm').mockResolvedValue();
        // Resolving to false stands for a user who doesn't agree to delete what the dialog shows.
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false);
        // Looks the post up anew at each call, because a reload replaces the objects in the list.
        const deletePost = (): Promise<void> => instance['delete'](instance['posts'].find(({ id }) => id === 21)!);
        // Happens after the page has read the posts, so the site and the screen now differ.
        Object.assign(texts, change);

        if (unseen) {
            await expect(deletePost()).rejects.toBeInstanceOf(CoreCanceledError);
            expect(remove).not.toHaveBeenCalled();
            const { onSite } = ask.mock.lastCall![0].componentProps!;
            // The dialog gets the subject and text as they are on the site.
            expect(onSite).toBe(`<p>Herons</p>${unseen}`);
            // The page shows it now.
            await vi.waitFor(() => expect(instance['posts'].some(({ message }) => message === unseen)).toBe(true));
        }

        // By now the page shows the change, or it was in a post that doesn't matter here, so the
        // deletion goes through without a further question.
        await deletePost();
        expect(ask).toHaveBeenCalledTimes(unseen ? 1 : 0);
        expect(remove).toHaveBeenCalledOnce();
        page.destroy();
    });
});
